// What is on or off, by touch and by key.

import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { launchBrowser } from '../../../test/support/browser'
import { call, insert, openMobileWidgets, told, update } from '../../../test/support/widgetsPage'

/**
 * Drives checkboxes, toggles and radio buttons in a real browser and checks what they show and
 * what they send. The function here puts a field into an item beside a label, which gives the
 * field its name. Several tests share one page, and each of them works on other fields of it, so
 * their changes don't meet. What was sent is read with told, which also empties the record; it
 * therefore runs before each test, and a second call shows just what came since the first. Tests
 * that need a special start open a page of their own.
 */
const row = (id: string, text: string, properties: object): object => ({
  class: 'IonItem',
  id: `${id}Item`,
  children: [
    { class: 'IonLabel', id: `${id}Text`, innerText: text },
    { id, events: ['onChange'], ...properties },
  ],
})

let browser: Browser
let page: Page
beforeAll(async () => {
  browser = await launchBrowser()
  // The fields cover the different starts: off given as a text, not known yet, a label of its own,
  // and a group with one button chosen.
  page = await openMobileWidgets(
    browser,
    [
      row('gift', 'Regalo', { class: 'IonToggle', checked: 'false' }),
      row('all', 'Tutti', { class: 'IonCheckbox', indeterminate: true }),
      { class: 'IonCheckbox', id: 'terms', label: 'Condizioni', checked: true },
      {
        class: 'IonList',
        id: 'payment',
        radioGroup: true,
        events: ['onChange'],
        children: [
          row('cash', 'Contanti', { class: 'IonRadio', checked: true, value: 0 }),
          row('card', 'Carta', { class: 'IonRadio', value: 1 }),
        ],
      },
    ],
    { stays: true },
  )
})
afterAll(() => browser.close())
// Drops what an earlier test or the opening has left, so that a test sees its own events.
beforeEach(() => told(page))

test('a tap and the space bar switch it, Enter goes on; a disabled one stays as it is', async () => {
  const gift = page.getByRole('switch', { name: 'Regalo' })
  await gift.click()
  // The new value goes before the event, so whoever handles onChange can rely on it.
  expect(await told(page)).toEqual([['gift.checked', true], 'gift onChange'])
  await gift.press('Enter')
  // Enter moves on to the next field and must not switch.
  expect(await told(page)).toEqual([])
  await gift.press('Space')
  expect(await told(page)).toEqual([['gift.checked', false], 'gift onChange'])
  await update(page, 'gift', { disabled: true })
  // Forced, since Playwright would otherwise wait for the button to be enabled.
  await gift.click({ force: true })
  expect(await told(page)).toEqual([])
})

test('a hidden one that gets its label stays hidden, and appears with it', async () => {
  const hidden = await openMobileWidgets(browser, [{ class: 'IonCheckbox', id: 'news', visible: false }])
  // The label puts a new row around the switch, and this row has to be hidden as the switch was.
  await update(hidden, 'news', { label: 'Novità' })
  expect(await hidden.getByText('Novità').isVisible()).toBe(false)
  await update(hidden, 'news', { visible: true })
  await hidden.getByRole('checkbox', { name: 'Novità' }).click()
  // No onChange here, because this checkbox was opened without asking for it.
  expect(await told(hidden)).toEqual([['news.checked', true]])
})

test('what is not known yet becomes checked, and unknown again', async () => {
  const all = page.getByRole('checkbox', { name: 'Tutti' })
  const state = (): Promise<string | null> => all.getAttribute('aria-checked')
  expect(await state()).toBe('mixed')
  await all.click()
  // An update of something else must not bring back the unknown state.
  await update(page, 'all', { disabled: false })
  expect(await state()).toBe('true')
  // It was opened as indeterminate and still is, so it shows "mixed" as soon as its value is gone.
  await update(page, 'all', { checked: null })
  expect(await state()).toBe('mixed')
})

test('a text of its own names a switch and goes with it', async () => {
  await page.getByRole('checkbox', { name: 'Condizioni', checked: true }).click()
  expect(await told(page)).toEqual([['terms.checked', false]])
  // The text stands beside the switch, not in it, but has to vanish with it.
  await update(page, 'terms', { visible: false })
  expect(await page.getByText('Condizioni').isVisible()).toBe(false)
})

test('of the radio buttons in a list one is chosen, and the list has its value', async () => {
  // A locator searches anew at each use, so this is whichever button is chosen at that moment.
  const checked = page.getByRole('radio', { checked: true })
  expect(await checked.getAttribute('aria-labelledby')).toBe('cashText')
  await page.getByRole('radio', { name: 'Carta' }).click()
  await expect.poll(() => checked.getAttribute('aria-labelledby')).toBe('cardText')
  const events = [['card.checked', true], 'card onChange', ['cash.checked', false]]
  const ofList = [['payment.errorText', ''], ['payment.value', 1], 'payment onChange']
  // The order matters: the chosen button, then the one that lost its mark, then the list with its
  // new value.
  expect(await told(page)).toEqual([...events, ...ofList])
  // By the time an answer came, the button might belong to another record.
  await update(page, 'card', { checked: false })
  // A change that comes from the program isn't sent back.
  expect(await told(page)).toEqual([])
})

test('one that comes later is chosen if its group has its value already', async () => {
  const late = await openMobileWidgets(browser, [
    { class: 'IonList', id: 'list', radioGroup: true, value: 2 },
    { class: 'IonSegment', id: 'segment', value: 2 },
  ])
  // The group holds 2 before any button exists. The button with 1 comes first and must stay off.
  for (const value of [1, 2]) {
    await insert(late, 'list', { class: 'IonRadio', id: `radio${value}`, value })
    await insert(late, 'segment', { class: 'IonSegmentButton', id: `button${value}`, value })
  }
  const states = late.getByRole('radio').evaluateAll((all) => all.map((one) => one.ariaChecked))
  // The two radio buttons of the list come first, then the two of the segment: in both, the second
  // is on.
  expect(await states).toEqual(['false', 'true', 'false', 'true'])
})

test('whoever may only read a form changes nothing in it', async () => {
  // Each has a value, and many have a button to clear it, which would be a way around the lock.
  const fields: [string, object][] = [
    ['toggle', { class: 'IonToggle', checked: true }],
    ['checkbox', { class: 'IonCheckbox', checked: false }],
    ['range', { class: 'IonRange', value: 20 }],
    ['select', { class: 'IonSelect', value: 1, clear: true, list: [{ v: 1, n: 'Roma' }] }],
    ['date', { class: 'IonDateTime', value: '2026-12-27', displayFormat: 'YYYY', clear: true }],
    [
      'search',
      { class: 'IonAutoComplete', value: 1, openOnFocus: true, clear: true, list: [{ v: 1, n: 'Roma' }] },
    ],
    ['text', { class: 'IonInput', value: 'Anna', clear: true }],
  ]
  const buttons = [1, 2].map((value) => ({ class: 'IonSegmentButton', id: `part${value}`, value }))
  const radios = [1, 2].map((value) => ({ class: 'IonRadio', id: `choice${value}`, value }))
  const form = await openMobileWidgets(browser, [
    ...fields.map(([id, properties]) => row(id, id, properties)),
    { class: 'IonSegment', id: 'segment', value: 1, children: buttons },
    { class: 'IonList', id: 'list', radioGroup: true, value: 1, children: radios },
  ])
  const closed = [...fields.map(([id]) => id), 'segment', 'list']
  // The segment and the list are locked as a whole. Their buttons get no update of their own.
  for (const id of closed) await update(form, id, { readOnly: true })
  const look = (): Promise<string> =>
    form.locator('body').evaluate((body) => body.innerHTML.replace(/ (class|style)="[^"]*"/g, ''))
  const before = await look()
  await told(form)
  await form.evaluate(() => {
    // Clicked from within the page, which also reaches buttons that Playwright would take for
    // hidden or covered.
    for (const button of document.querySelectorAll('button')) button.click()
  })
  await form.getByRole('slider').press('ArrowRight')
  // As the program of a chat does.
  for (const id of ['segment', 'list'])
    await call(form, id, 'setProperty', { propName: 'value', propValue: 2 })
  expect(await told(form)).toEqual([])
  expect(await look()).toBe(before)
  // Taking the lock away has to bring the fields back to life: the toggle was on and goes off with
  // one click.
  for (const id of closed) await update(form, id, { readOnly: null })
  await form.getByRole('switch').click()
  expect(await told(form)).toEqual([['toggle.checked', false], 'toggle onChange'])
})
