// The development page, as a developer uses it.

import { request } from 'node:http'
import type { OutgoingHttpHeaders } from 'node:http'
import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import { PREVIEW_PAGE } from '../../tools/dev/previewPage'
import { launchBrowser } from '../support/browser'
import { openDevelopmentPage } from '../support/developmentPage'
import { startTestHost } from '../support/host'
import type { TestHost } from '../support/host'

let server: TestHost
let browser: Browser

beforeAll(async () => {
  browser = await launchBrowser()
  server = await startTestHost({ development: true, workers: 1 })
})
afterAll(async () => {
  await browser.close()
  await server.stop()
})

async function newPage(): Promise<Page> {
  const page = await browser.newPage({ viewport: { width: 1300, height: 900 } })
  onTestFinished(() => page.close())
  return page
}

test('a click names the line that draws the element', async () => {
  const page = await newPage()
  const app = await openDevelopmentPage(page, server.origin)
  await app.getByRole('button', { name: 'Spesa' }).click()
  await page.getByText(/^test\/app\/screens\/shell\.ts:\d+$/).waitFor()
})

test('the app learns which device it is shown on, and a reload keeps the choice', async () => {
  const page = await newPage()
  await openDevelopmentPage(page, server.origin)
  const viewport = (): Promise<unknown> =>
    page.evaluate(() => {
      const { client, node } = window.Preview.frame
      return [client?.mainFrame.device.viewportParams, node.offsetWidth, node.offsetHeight]
    })
  await expect.poll(viewport).toEqual([{ devicetype: 'smartphone', orientation: 'vertical' }, 360, 640])
  await page.getByRole('button', { name: 'Tablet, sideways' }).click()
  const tablet = [{ devicetype: 'tablet', orientation: 'horizontal' }, 1024, 768]
  expect(await viewport()).toEqual(tablet)
  await openDevelopmentPage(page, server.origin)
  await expect.poll(viewport).toEqual(tablet)
})

test('whoever is not at this machine, or comes from the page of another site, finds nothing', async () => {
  const { port } = new URL(server.origin)
  const ask = (path: string, headers: OutgoingHttpHeaders = {}): Promise<number | undefined> =>
    new Promise((resolve, reject) => {
      request(
        { port, host: '127.0.0.1', path, headers: { host: `localhost:${port}`, ...headers } },
        (response) => {
          response.resume()
          resolve(response.statusCode)
        },
      )
        .on('error', reject)
        .end()
    })
  for (const path of [PREVIEW_PAGE, '/client/preview.js', '/dev/line']) {
    expect(await ask(path), path).toBe(200)
    for (const headers of [
      { host: `evil.example:${port}` },
      { 'x-forwarded-for': '192.0.2.1' },
      { origin: 'https://evil.example' },
      { 'sec-fetch-site': 'cross-site' },
      // A page at another port of this machine.
      { 'sec-fetch-site': 'same-site' },
    ])
      expect(await ask(path, headers), `${path} ${JSON.stringify(headers)}`).toBe(404)
  }
})

test('the frame shows no page of another server, whatever the address says', async () => {
  const page = await newPage()
  for (const address of [
    '//evil.example/x/run',
    '/%5Cevil.example/x/run',
    'https://evil.example/run',
    '/x/run',
  ]) {
    await page.goto(`${server.origin}${PREVIEW_PAGE}?appUrl=${address}`)
    const shown = await page.locator('#simulator-iframe').getAttribute('src')
    expect(shown?.split('?')[0], address).toBe('/')
  }
})
