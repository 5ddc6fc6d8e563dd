// The app behind a proxy that speaks TLS, as customers of a real town meet it.

import type { Browser, BrowserContext, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { launchBrowser } from '../support/browser'
import { startTestHost } from '../support/host'
import type { TestHost } from '../support/host'
import { startSecureProxy } from '../support/secureProxy'
import type { SecureProxy } from '../support/secureProxy'

let proxy: SecureProxy
let server: TestHost
let browser: Browser
let context: BrowserContext
/** What the pages have asked for on lines that anybody can read. */
const open: string[] = []

beforeAll(async () => {
  proxy = await startSecureProxy(() => server.host.port)
  server = await startTestHost({ environment: { PUBLIC_URL: proxy.origin, TRUST_PROXY: 'true' } })
  browser = await launchBrowser()
  context = await browser.newContext({ locale: 'it-IT', ignoreHTTPSErrors: true })
  const note = (address: string): void => {
    if (/^(http|ws):/.test(address)) open.push(address)
  }
  context.on('request', (request) => note(request.url()))
  context.on('page', (page) => page.on('websocket', (socket) => note(socket.url())))
})

afterAll(async () => {
  await browser.close()
  await server.stop()
  proxy.close()
})

async function goTo(address: string): Promise<Page> {
  const page = await context.newPage()
  await page.goto(address)
  return page
}

test.each(['/', '/BE'])('the app at %s works, and its files arrive', async (path) => {
  const page = await goTo(proxy.origin + path)
  await page.getByRole('button', { name: 'Consegna' }).click()
  const photo = { name: 'portone.jpg', mimeType: 'image/jpeg', buffer: Buffer.alloc(100_000, 7) }
  await page.getByLabel('Foto del portone').setInputFiles(photo)
  await page.getByText('Arrivata: portone.jpg').waitFor()
  await page.close()
})

test('the link to the trace opens it', async () => {
  const page = await goTo(server.host.traceLink())
  await page.getByText('Aggiorna').waitFor()
})

test('neither data nor cookies ever take a line that anybody can read', async () => {
  expect(open).toEqual([])
  const cookies = await context.cookies()
  expect(cookies.map(({ name }) => name)).toEqual(expect.arrayContaining(['browser', 'uuid']))
  expect(cookies.filter(({ secure }) => !secure)).toEqual([])
})
