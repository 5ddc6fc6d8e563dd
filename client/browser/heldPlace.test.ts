// A list that somebody reads while rows are added above, in a browser that doesn't hold the place by itself.

import type { Browser } from 'playwright-core'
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

test('the row that is read stays where it is when others come, and moves when the app scrolls', async () => {
  const row = (id: string): object => ({ id, c: 'Box', t: id, s: { height: '50px' } })
  const children = Array.from({ length: 40 }, (_, at) => row(`row${at}`))
  const style = { height: '300px', overflow: 'auto', overflowAnchor: 'none' }
  const page = await openScreen(browser, [{ id: 'list', c: 'Box', s: style, children }])
  await page.evaluate(() => {
    CSS.supports = () => false
  })
  const place = (): Promise<number> =>
    page.locator('#row12').evaluate((node) => node.getBoundingClientRect().top)
  await page.locator('#list').evaluate((node) => {
    node.scrollTo(0, 510)
    return new Promise((resolve) => node.addEventListener('scroll', () => resolve(true), { once: true }))
  })
  const before = await place()
  await page.evaluate((child) => {
    fixture.run([{ obj: 'list', id: 'insertBefore', cnt: { child, sib: 'row3' } }])
    fixture.run([{ obj: 'list', id: 'removeChild', cnt: { id: 'row5' } }])
    fixture.run([{ obj: 'list', id: 'removeChild', cnt: { id: 'row6' } }])
  }, row('new'))
  expect(await place()).toBe(before)
  await page.evaluate(() => fixture.run([{ obj: 'list', id: 'updateElement', cnt: { scrollTop: 400 } }]))
  expect(await place()).toBe(before + 60)
})
