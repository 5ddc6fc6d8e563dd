// Opens mobile widgets with their built style sheet, and tells where the page shows them.

import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll } from 'vitest'
import type { Fixture } from '../../client/client.fixture'
import { launchBrowser } from './browser'
import { sharedFolder } from './sharedFolder'
import { openMobileWidgets } from './widgetsPage'

declare const fixture: Fixture

/** The size of a phone. */
export const [WIDTH, HEIGHT] = [390, 844]
export const LONG = 'Un testo che non sta in una riga di un telefono, e nemmeno in due'

/** All tests of the file share it. */
let browser: Browser
beforeAll(async () => {
  browser = await launchBrowser()
})
afterAll(() => browser.close())

export async function openStyled(
  elements: object[],
  options: Parameters<typeof openMobileWidgets>[2] = {},
): Promise<Page> {
  const viewport = { width: WIDTH, height: HEIGHT }
  const page = await openMobileWidgets(browser, elements, { reducedMotion: 'reduce', viewport, ...options })
  await page.addStyleTag({ content: `${await sheetOf('md')} #app-ui { position: fixed; inset: 0 }` })
  return page
}

export async function sheetOf(platform: 'ios' | 'md'): Promise<string> {
  const folder = await sharedFolder('sheets', async (empty) => {
    const { writeWidgetSheets } = await import('../../tools/styles/widgetSheets')
    await writeWidgetSheets(empty)
  })
  return readFile(join(folder, `client/ionic/${platform}.css`), 'utf8')
}

/** Runs a command of the whole app. */
export function run(page: Page, id: string, cnt: object): Promise<void> {
  return page.evaluate((command) => fixture.run([command]), { id, cnt })
}

/** The distances of a box from the edges of the screen: left, top, right, bottom. */
export function edges(page: Page, selector: string): Promise<number[]> {
  return page.locator(selector).evaluate((node) => {
    const { left, top, right, bottom } = node.getBoundingClientRect()
    return [left, top, innerWidth - right, innerHeight - bottom].map(Math.round)
  })
}
