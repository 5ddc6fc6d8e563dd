// Opens the development page with the app in its frame. The server must have been started with `development`.

import type { Browser, BrowserContextOptions, FrameLocator, Page } from 'playwright-core'
import { onTestFinished } from 'vitest'
import type { Preview } from '../../client/preview/preview'
import { PREVIEW_PAGE } from '../../tools/dev/previewPage'

declare global {
  interface Window {
    /** The development page itself, for tests that ask more of it than people can. */
    Preview: Preview
  }
}

/** A window of somebody new, with room for the app and the panel beside it. It closes with the test. */
export async function newWindow(browser: Browser, options: BrowserContextOptions = {}): Promise<Page> {
  const page = await browser.newPage({ viewport: { width: 1300, height: 900 }, ...options })
  onTestFinished(() => page.close())
  return page
}

/** Resolves once the app shows its first screen. `options`: parameters of the page's address, such as "device". */
export async function openDevelopmentPage(
  page: Page,
  origin: string,
  options: Record<string, string> = {},
): Promise<FrameLocator> {
  const query = new URLSearchParams({ panel: 'Use', ...options })
  await page.goto(`${origin}${PREVIEW_PAGE}?${query}`)
  await page.waitForFunction(() => window.Preview.frame.client?.mainFrame.appStarted)
  return shownApp(page)
}

/** Loads the app again, as after a save. Resolves once it shows its first screen. */
export async function reloadApp(page: Page): Promise<void> {
  await page.evaluate(async () => {
    const { frame } = window.Preview
    const old = frame.client
    frame.window.location.reload()
    await new Promise<void>((done) => frame.whenStarted((client) => client !== old && done()))
  })
  await shownApp(page)
}

/** For a moment, the look that the page came with stands beside the app, with the same texts. */
async function shownApp(page: Page): Promise<FrameLocator> {
  const app = page.frameLocator('#simulator-iframe')
  await app.locator('#first-look').waitFor({ state: 'detached' })
  return app
}
