// Serves the page with all widgets at PORT. With a folder as argument it only writes pictures of all groups in all
// looks into it: `npm run gallery -- /tmp/pictures Buttons Texts` does so for two groups.

import { mkdir } from 'node:fs/promises'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { servePages } from '../test/support/appPages'
import { groups } from '../test/gallery/groups'
import { startGalleryServices } from '../test/gallery/standIns'
import { buildAll } from './build/build'
import { launchBrowser } from '../test/support/browser'

const [pictures, ...wanted] = process.argv.slice(2)
const FOLDER = 'dist/gallery'
const VIEWPORT = { width: 1640, height: 844 }

await buildAll({ folder: FOLDER, development: true })
const services = await startGalleryServices()
const server = createServer(servePages(FOLDER, services.answer))
await new Promise<void>((resolve) => server.listen(Number(process.env.PORT ?? 0), resolve))
const page = `http://localhost:${(server.address() as AddressInfo).port}/client/gallery.html`
if (pictures) {
  await takePictures(pictures)
  server.close()
  await services.stop()
} else console.log(`The widgets are at ${page}`)

async function takePictures(folder: string): Promise<void> {
  await mkdir(folder, { recursive: true })
  const names = groups.map((screen) => screen.designs.at(-1)?.name ?? '')
  const browser = await launchBrowser()
  for (const group of names.filter((name) => wanted.length === 0 || wanted.includes(name))) {
    const tab = await browser.newPage({ viewport: VIEWPORT, reducedMotion: 'reduce' })
    tab.on('pageerror', (error) => console.error(`${group}:`, error))
    await tab.goto(`${page}?group=${group}`)
    for (const frame of tab.frames().slice(1)) {
      await frame.waitForSelector('ion-page')
      // A cover only appears when the wait lasts.
      if (group === 'Loading') await frame.waitForSelector('ion-loading')
      await frame.evaluate(() => document.fonts.ready)
    }
    await tab.locator('main').screenshot({ path: join(folder, `${group}.png`) })
    await tab.close()
  }
  await browser.close()
}
