// Takes the picture of three screens with which the README begins, while `npm start` serves the town. It orders supper, so
// it wants to run before seven in the evening: `tsx tools/drawScreens.ts http://localhost:8080/`.

import { writeFile } from 'node:fs/promises'
import { chromium, devices } from 'playwright-core'
import type { Page } from 'playwright-core'
import { findChromium } from '../common/programs'

const FILE = 'screens.webp'
const PHONE = { ...devices['Pixel 7'], viewport: { width: 360, height: 740 }, locale: 'it-IT' }
/** Of each screen in the picture, in pixels. */
const WIDTH = 300
/** Milliseconds in which a screen comes to its place and gets its pictures. */
const SETTLED = 2000

const [address = 'http://localhost:8080/'] = process.argv.slice(2)
const browser = await chromium.launch({ executablePath: findChromium() })
const page = await browser.newPage(PHONE)
const screens: string[] = []

async function tap(...names: string[]): Promise<void> {
  for (const name of names) {
    const titled = page.getByTitle(name, { exact: true }).filter({ visible: true })
    await ((await titled.count()) ? titled.first() : page.getByText(name).last()).tap()
    await page.waitForTimeout(SETTLED)
  }
}

async function take(): Promise<void> {
  screens.push((await page.screenshot()).toString('base64'))
}

await page.goto(address)
await page.waitForTimeout(SETTLED)
await page.locator('ion-alert').getByText('Chiudi').tap()
await page.waitForTimeout(SETTLED)
await take()
await tap('Da Gino', 'Pizze classiche')
await take()
await tap('Aggiungi al carrello', 'Vai al Carrello', 'Uno in più', 'Tipo ordine', 'Ritiro al negozio')
await tap('Fascia oraria', 'Cena [19:00-20:00]', 'Metodo pagamento', 'Carta di credito')
await take()
await writeFile(FILE, await joined(await browser.newPage()))
await browser.close()

/** All beside each other, on no ground of their own. */
async function joined(sheet: Page): Promise<Buffer> {
  const pictures = screens.map((data) => `<img src="data:image/png;base64,${data}">`).join('')
  const style = `body { display: flex; gap: 20px; align-items: start; margin: 0; width: max-content }
    img { display: block; width: ${WIDTH}px; border-radius: 22px }`
  await sheet.setContent(`<!doctype html><style>${style}</style>${pictures}`)
  const { width, height } = (await sheet.locator('body').boundingBox())!
  const devTools = await sheet.context().newCDPSession(sheet)
  const color = { r: 0, g: 0, b: 0, a: 0 }
  await devTools.send('Emulation.setDefaultBackgroundColorOverride', { color })
  const clip = { x: 0, y: 0, width, height, scale: 1 }
  const { data } = await devTools.send('Page.captureScreenshot', {
    format: 'webp',
    quality: 80,
    clip,
    captureBeyondViewport: true,
  })
  return Buffer.from(data, 'base64')
}
