import { launchBrowser } from '../browser'
import type { EnginePage, Size } from './engine'

export async function openChromium(viewport: Size): Promise<EnginePage> {
  const browser = await launchBrowser()
  const page = await browser.newPage({ viewport, hasTouch: true, locale: 'it-IT' })
  return {
    go: (address) => page.goto(address),
    run: page.evaluate.bind(page) as EnginePage['run'],
    tap: (x, y) => page.touchscreen.tap(x, y),
    type: (text) => page.keyboard.type(text),
    picture: () => page.screenshot(),
    close: () => browser.close(),
  }
}
