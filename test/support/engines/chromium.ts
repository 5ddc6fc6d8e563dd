/*
 * Opens one page in a launched Chromium and maps the calls of EnginePage onto Playwright's. A
 * phone has touch and is tapped by finger; any other screen is clicked with the mouse.
 */
import { launchBrowser } from '../browser'
import type { EnginePage, Screen } from './engine'

export async function openChromium({ isPhone, ...viewport }: Screen): Promise<EnginePage> {
  const browser = await launchBrowser()
  const page = await browser.newPage({
    viewport,
    hasTouch: isPhone,
    locale: 'it-IT',
    // Which it gives to each page that people see.
    permissions: ['clipboard-write'],
  })
  return {
    go: (address) => page.goto(address),
    run: page.evaluate.bind(page) as EnginePage['run'],
    tap: (x, y) => (isPhone ? page.touchscreen.tap(x, y) : page.mouse.click(x, y)),
    type: (text) => page.keyboard.type(text),
    picture: () => page.screenshot(),
    // The page goes with its browser.
    close: () => browser.close(),
  }
}
