// Screens that open over the others, and how the user leaves them.

import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import type { Fixture } from '../../client.fixture'
import type { ClientCommand } from '../../../common/protocol'
import { launchBrowser } from '../../../test/support/browser'
import { openMobileWidgets } from '../../../test/support/widgetsPage'

/**
 * The fixture lives in the browser page and not in the test process, so it can only be named
 * inside functions handed to page.evaluate.
 */
declare const fixture: Fixture

let browser: Browser
let page: Page
beforeAll(async () => {
  browser = await launchBrowser()
  const elements = [
    { class: 'IonNavController', id: 'pages' },
    { class: 'IonButton', id: 'opener', label: 'Apri' },
  ]
  page = await openMobileWidgets(browser, elements, { reducedMotion: 'reduce', stays: true })
  await page.locator('#opener').click()
})
afterAll(() => browser.close())
beforeEach(async () => {
  // This is where the focus must return when the screen closes, and close() checks that it does.
  await page.locator('#opener').focus()
  // One page serves all the tests, so what an earlier one has sent must go before the next one
  // counts.
  await page.evaluate(() => (fixture.sent.length = 0))
})

/**
 * The historyPush that runs first by default adds a step that the new modal takes for itself, so
 * that it counts as on the stack. With an empty list in its place there is no such step, and the
 * modal has to be asked to close.
 */
function open(
  options: object,
  elements: object[] = [{ class: 'IonButton', id: 'inside', label: 'Dentro' }],
  before: ClientCommand[] = [{ id: 'historyPush', cnt: {} }],
): Promise<void> {
  return page.evaluate(
    ([given, inside, first]) => {
      fixture.run(first)
      fixture.run([
        { id: 'openView', cnt: { id: 'screen', options: { mode: 'popup', ...given }, elements: inside } },
      ])
    },
    [options, elements, before] as const,
  )
}

const events = (): Promise<unknown[]> =>
  page.evaluate(() => fixture.sent.map(({ obj, id }) => `${obj} ${id}`))

/** The session answers a step back so. */
async function close(): Promise<void> {
  await page.evaluate(() => fixture.run([{ id: 'closeView', cnt: { id: 'screen' } }]))
  // The frame stays in the page until its closing motion has ended, so its backdrop doesn't go at
  // once.
  await expect.poll(() => page.locator('ion-backdrop').count()).toBe(0)
  expect(
    await page.evaluate(() => [document.activeElement?.id, fixture.client.eleMap.has('inside')]),
  ).toEqual(['opener', false])
}

/**
 * The first two reach the modal's own dismiss(), which clicks a back button in the content, steps
 * back in the history or asks the screen to close. The third goes past it and arrives as a
 * popstate event at the navigation controller.
 */
const WAYS = {
  backdrop: () => page.locator('ion-backdrop').dispatchEvent('click'),
  escape: () => page.keyboard.press('Escape'),
  browser: () => page.evaluate(() => history.back()),
}

// A full page, a box beside an element, and a box with no element to stand beside.
test.each([{ modal: true }, { ref: { id: 'opener' } }, {}])(
  '%j: every way out is one step back',
  async (options) => {
    for (const leave of Object.values(WAYS)) {
      await open(options)
      // The content has no heading, so the dialog takes its name from its first text, the label of
      // the button.
      await page.getByRole('dialog', { name: 'Dentro' }).waitFor()
      await page.keyboard.press('Tab')
      expect(await page.evaluate(() => document.activeElement?.id)).toBe('inside')
      await leave()
      await expect.poll(events).toEqual(['pages onBack'])
      await page.evaluate(() => (fixture.sent.length = 0))
      await close()
    }
  },
)

test('the app hears what somebody has typed before he goes back', async () => {
  await open({ modal: true }, [{ c: 'Input', id: 'inside' }])
  await page.locator('#inside').focus()
  await page.keyboard.type('pane')
  await WAYS.browser()
  // The order counts: if the step back came first, the app could close the screen before it knew
  // the text.
  await expect.poll(events).toEqual(['inside chgProp', 'inside chgProp', 'pages onBack'])
  await close()
})

test('one that the app has opened past its stack of screens closes alone, also on a page that it has just opened', async () => {
  const push = { id: 'historyPush', cnt: {} }
  const child = { class: 'IonPage', id: 'next' }
  // In the first case there is no step to take. In the second there is one, but insertBefore takes
  // it for the new page, so the modal that opens after it finds none.
  for (const before of [[], [push, { obj: 'pages', id: 'insertBefore', cnt: { child } }]])
    for (const leave of Object.values(WAYS)) {
      await page.locator('#opener').click()
      await page.evaluate(() => (fixture.sent.length = 0))
      await open({ ref: { id: 'opener' } }, undefined, before)
      await page.getByRole('dialog', { name: 'Dentro' }).waitFor()
      await leave()
      await expect.poll(events).toEqual(['screen close'])
      await close()
    }
})

test('a page that takes steps back itself gets them, and one that must be answered stays', async () => {
  const bar = { class: 'IonNavBar', id: 'bar', backButton: true, events: ['onBackButton'] }
  await open({ modal: true }, [bar, { class: 'IonButton', id: 'inside', label: 'Dentro' }])
  // All three come well within the 700 ms in which a second tap is dropped. They still count,
  // because a click made by script has no click count and isn't noted as a tap, and a browser step
  // calls the bar directly.
  for (const leave of Object.values(WAYS)) await leave()
  await expect.poll(events).toEqual(Array(3).fill('bar onBackButton'))
  await close()
  await open({ modal: true, autoclose: false })
  // The three events of the bar are still in the list.
  await page.evaluate(() => (fixture.sent.length = 0))
  await WAYS.backdrop()
  await WAYS.escape()
  expect(await events()).toEqual([])
  await close()
})

test('one whose content fails shows what there is of it, since nothing below it can be tapped', async () => {
  const inside = { class: 'IonButton', id: 'inside', label: 'Dentro' }
  // The dialog gets its name only when it is placed, after its content was built. Finding it by
  // name therefore shows that the failing button didn't stop that.
  await open({ modal: true }, [inside, { class: 'IonButton', id: 'odd', exception: 'odd' }])
  await page.getByRole('dialog', { name: 'Dentro' }).waitFor()
  await close()
})
