// A list that somebody reads while rows are added above or it gets another order.

import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { launchBrowser } from '../../test/support/browser'
import { openScreen } from '../../test/support/rendererPage'
import type { Fixture } from '../client.fixture'

declare const fixture: Fixture

let browser: Browser
beforeAll(async () => {
  browser = await launchBrowser()
})
afterAll(() => browser.close())

/**
 * With 50 pixels a row, places can be reckoned: scrolled by 510, the list has row10 (500 to 550)
 * at its upper edge.
 */
const row = (id: string): object => ({ id, c: 'Box', t: id, s: { height: '50px' } })

/** Scrolled, in a browser that holds the place by itself or doesn't. */
async function openList(holds: boolean): Promise<Page> {
  const children = Array.from({ length: 40 }, (_, at) => row(`row${at}`))
  // Chromium would otherwise hold the place itself, and the test would pass without holdPlace
  // doing anything.
  const style = { height: '300px', overflow: 'auto', ...(!holds && { overflowAnchor: 'none' }) }
  const page = await openScreen(browser, [{ id: 'list', c: 'Box', s: style, children }])
  await page.evaluate((isSupported) => {
    // holdPlace asks this before it corrects the scrolling, so the answer has to agree with the
    // style above.
    CSS.supports = () => isSupported
  }, holds)
  // holdPlace finds the list through the last scroll event, so the test must not go on before that
  // event. It comes after scrollTo has returned, which is why listening afterwards is early
  // enough.
  await page.locator('#list').evaluate((node) => {
    node.scrollTo(0, 510)
    return new Promise((resolve) => node.addEventListener('scroll', () => resolve(true), { once: true }))
  })
  return page
}

test('the row that is read stays where it is when others come, and moves when the app scrolls', async () => {
  const page = await openList(false)
  const place = (): Promise<number> =>
    page.locator('#row12').evaluate((node) => node.getBoundingClientRect().top)
  const before = await place()
  // Three separate runs, each held by itself: the scrolling goes from 510 to 560, back to 510 and
  // then to 460.
  await page.evaluate((child) => {
    fixture.run([{ obj: 'list', id: 'insertBefore', cnt: { child, sib: 'row3' } }])
    fixture.run([{ obj: 'list', id: 'removeChild', cnt: { id: 'row5' } }])
    fixture.run([{ obj: 'list', id: 'removeChild', cnt: { id: 'row6' } }])
  }, row('new'))
  expect(await place()).toBe(before)
  await page.evaluate(() => fixture.run([{ obj: 'list', id: 'updateElement', cnt: { scrollTop: 400 } }]))
  // From 460 to 400 the row comes down by 60. A correction that took the app's own scrolling for a
  // shift would undo this.
  expect(await place()).toBe(before + 60)
})

test.each([true, false])(
  'a list that is sorted stays scrolled as it is (held by the browser: %s)',
  async (holds) => {
    const page = await openList(holds)
    await page.evaluate(async () => {
      // Turned round about a row in sight.
      const move = (at: number, sib?: string) => ({
        obj: 'list',
        id: 'insertBefore',
        cnt: { child: { id: `row${at}` }, sib },
      })
      // Rows 39 to 16 go before row15, then 14 to 0 go to the end. Row15 itself is never moved,
      // but lands at index 24, which is 1200 pixels down instead of 750. Following it would scroll
      // the list to 960.
      const later = Array.from({ length: 24 }, (_, at) => move(39 - at, 'row15'))
      fixture.run([...later, ...Array.from({ length: 15 }, (_, at) => move(14 - at))])
      // A browser may correct the scrolling only when it lays out or draws, so a late jump must
      // have time to show.
      for (let frame = 0; frame < 3; frame++) await new Promise(requestAnimationFrame)
    })
    expect(await page.locator('#list').evaluate((node) => [node.scrollTop, node.children[24]!.id])).toEqual([
      510,
      'row15',
    ])
  },
)
