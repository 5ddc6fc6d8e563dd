// A list that is pulled down, as far as it takes.

import type { Browser, CDPSession, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Fixture } from '../../client.fixture'
import { launchBrowser } from '../../../test/support/browser'
import { openMobileWidgets } from '../../../test/support/widgetsPage'

/**
 * Lives in the page, not in the test process, so only callbacks that `evaluate` runs there may use
 * it.
 */
declare const fixture: Fixture

let browser: Browser
let page: Page
let devTools: CDPSession
beforeAll(async () => {
  browser = await launchBrowser()
  // Enough rows to overflow the box of 400 pixels styled below, so that it can be scrolled by 50
  // later.
  const rows = Array.from({ length: 60 }, (_, at) => ({
    id: `row${at}`,
    class: 'IonLabel',
    innerText: 'x',
    tag: 'p',
  }))
  const list = { class: 'IonList', id: 'list', refresher: true, events: ['onRefresh'], children: rows }
  const content = { class: 'IonContent', id: 'content', children: [list] }
  page = await openMobileWidgets(browser, [content], { stays: true, hasTouch: true })
  await page.addStyleTag({
    content: 'scroll-content { display: block; height: 400px; overflow: auto } ion-label { display: block }',
  })
  // Playwright's touchscreen only taps. A drag in several moves has to go through the DevTools
  // protocol.
  devTools = await page.context().newCDPSession(page)
})
afterAll(() => browser.close())

/**
 * Each way is the distance from the start, not from the move before: 20, 50, 100 puts the finger
 * at y 120, 150 and 200.
 */
async function pull(...ways: number[]): Promise<void> {
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', touchPoints: { x: number; y: number }[]) =>
    devTools.send('Input.dispatchTouchEvent', { type, touchPoints })
  await touch('touchStart', [{ x: 100, y: 100 }])
  for (const way of ways) await touch('touchMove', [{ x: 100, y: 100 + way }])
  await touch('touchEnd', [])
  // The next one isn't the rest of this one.
  await page.waitForTimeout(300)
}

const state = (): Promise<string | null> => page.locator('ion-refresher-content').getAttribute('state')
/**
 * Counts since the page was opened, so the numbers expected below are totals.
 */
const refreshes = (): Promise<number> =>
  page.evaluate(() => fixture.sent.filter(({ id }) => id === 'onRefresh').length)

test('a list is loaded anew when it is pulled far enough from its top, and once until that is done', async () => {
  // Not far enough, and too fast to be meant.
  for (const ways of [
    [20, 40, 78],
    [20, 60, 200],
  ])
    await pull(...ways)
  expect([await refreshes(), await state()]).toEqual([0, 'inactive'])
  // Ends beyond the 78 of the first pull, without a jump like that from 60 to 200 in the second.
  await pull(20, 50, 100)
  expect([await refreshes(), await state()]).toEqual([1, 'refreshing'])
  // The refresh is still running here, so the total stays at 1.
  await pull(20, 50, 80)
  expect(await refreshes()).toBe(1)
  await page.evaluate(() => fixture.run([{ obj: 'list', id: 'refreshCompleted', cnt: { params: [] } }]))
  expect(await state()).toBe('inactive')
  // A pull of 45 can't make up for these 50 pixels. The list stays short of its top.
  await page.locator('scroll-content').evaluate((node) => (node.scrollTop = 50))
  await pull(20, 40, 45)
  expect([await refreshes(), await state()]).toEqual([1, 'inactive'])
})
