// The field to search with.

import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import type { Fixture } from '../../client.fixture'
import { launchBrowser } from '../../../test/support/browser'
import { openMobileWidgets, told, update } from '../../../test/support/widgetsPage'

declare const fixture: Fixture

/**
 * The id is also the placeholder, which becomes the accessible name. That lets `field` find a bar
 * by its id, and gives each cancel button a name of its own.
 */
const bar = (id: string, properties: object): object => ({
  class: 'IonSearchbar',
  id,
  placeholder: id,
  cancelText: `Lascia ${id}`,
  showCancel: true,
  ...properties,
})

let browser: Browser
let page: Page
beforeAll(async () => {
  browser = await launchBrowser()
  // One page serves all the tests, so values carry over from one to the next, and tests that
  // depend on a value set it first.
  page = await openMobileWidgets(
    browser,
    [
      bar('search', { events: ['onChange', 'onClear', 'onCancel'] }),
      bar('filter', { events: ['onInput'] }),
      bar('alone', { preventClick: true }),
      { class: 'IonButton', id: 'other', label: 'Altro', events: ['onClick'] },
    ],
    { stays: true, reducedMotion: 'reduce' },
  )
})
afterAll(() => browser.close())
// Reading the messages also uses them up, so this drops what the test before has left.
beforeEach(() => told(page))

const field = (name: string) => page.getByRole('searchbox', { name })
const clear = (id: string) => page.locator(`ion-searchbar:has(#${id}) .searchbar-clear-icon`)
/**
 * A changed value is reported as two messages, the emptied error text first.
 */
const value = (id: string, text: string): unknown[] => [
  [`${id}.errorText`, ''],
  [`${id}.value`, text],
]

test('a search begins when the user has written it, a filter with each letter', async () => {
  await field('search').pressSequentially('pi')
  // This bar asks for `onChange` but not for `onInput`, so the letters alone send nothing.
  expect(await told(page)).toEqual([])
  await field('search').press('Enter')
  expect(await told(page)).toEqual([...value('search', 'pi'), 'search onChange'])
  await field('filter').pressSequentially('pi')
  expect(await told(page)).toEqual([
    ...value('filter', 'p'),
    'filter onInput',
    ...value('filter', 'pi'),
    'filter onInput',
  ])
})

// With 'x' the typing cancels the memory of the clearing, and the browser's own change event
// reports the end. With '' nothing is typed, and the field has to make that event itself when it
// is left.
test('whoever empties the field may go on writing; leaving it empty is a change', async () => {
  for (const [text, end] of [
    ['x', [...value('search', 'x'), 'search onChange']],
    ['', [...value('search', ''), 'search onChange']],
  ] as const) {
    await update(page, 'search', { value: 'abc' })
    await field('search').focus()
    await clear('search').click()
    // The empty value is told at once, but `onChange` has to wait until the field is left.
    expect(await told(page)).toEqual([['search.value', ''], 'search onClear'])
    expect(await field('search').evaluate((node) => node === document.activeElement)).toBe(true)
    await page.keyboard.type(text)
    await field('search').blur()
    expect(await told(page)).toEqual(end)
  }
})

test('a tap on something else goes before the search that it ends', async () => {
  await update(page, 'search', { value: '' })
  await field('search').pressSequentially('pi')
  await page.getByRole('button', { name: 'Altro' }).click()
  const heard: unknown[] = []
  // `push` returns the new length, so the poll collects messages over several reads until there
  // are four.
  await expect.poll(async () => heard.push(...(await told(page)))).toBe(4)
  expect(heard).toEqual(['other onClick', ...value('search', 'pi'), 'search onChange'])
})

test('the way out empties the field and leaves it', async () => {
  await update(page, 'search', { value: 'abc' })
  await field('search').focus()
  await page.getByRole('button', { name: 'Lascia search', exact: true }).click()
  // The change is expected once, although the blur follows it: the input event sent while emptying
  // has reset the flag that would make leaving report it again.
  expect(await told(page)).toEqual([...value('search', ''), 'search onChange', 'search onCancel'])
  expect(await field('search').evaluate((node) => node === document.activeElement)).toBe(false)
})

test('texts that the app takes back are the usual ones again', async () => {
  await update(page, 'filter', { placeholder: null, cancelText: null })
  // The first button in the bar is the one for cancelling. Its text is in `aria-label` on
  // platforms other than iOS.
  const names = ['#filter', 'button'].map((part) =>
    page.locator(`ion-searchbar:has(#filter) ${part}`).first(),
  )
  expect(await Promise.all(names.map((node) => node.getAttribute('aria-label')))).toEqual([
    'Search',
    'Cancel',
  ])
})

test('a tap beside a field that keeps the taps only leaves it, and the field takes this along when it goes', async () => {
  const other = page.getByRole('button', { name: 'Altro' })
  const isFree = (): Promise<boolean> => page.evaluate(() => !fixture.client.mainFrame.isClickPrevented())
  await field('alone').focus()
  await other.click()
  // The other button has an `onClick`, so an empty list proves that the tap was swallowed.
  expect(await told(page)).toEqual([])
  await expect.poll(isFree).toBe(true)
  await field('alone').focus()
  // The view closes while the field has the focus. Without the release in `close`, taps would stay
  // blocked. This has to remain the last test, because the shared view is gone afterwards.
  await page.evaluate(() => fixture.run([{ id: 'closeView', cnt: { id: 'view' } }]))
  await expect.poll(isFree).toBe(true)
})
