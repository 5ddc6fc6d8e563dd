// How the phone's page loads the scripts of the application side.

import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import { startPages } from '../support/appPages'
import type { PageServer } from '../support/appPages'
import { launchBrowser } from '../support/browser'

let server: PageServer
let browser: Browser

beforeAll(async () => {
  server = await startPages()
  browser = await launchBrowser()
})

afterAll(async () => {
  await browser.close()
  await server.close()
})

/**
 * Both listeners are attached before the caller goes anywhere, so the lists miss nothing of the
 * start. They keep growing after the return, which is why tests can poll them. Requests to the
 * server lose their origin and read like '/server/app.js?1.0.3'.
 */
async function newPage(): Promise<{ page: Page; requests: string[]; console: string[] }> {
  const page = await browser.newPage()
  onTestFinished(() => page.close())
  const requests: string[] = []
  const console: string[] = []
  page.on('request', (request) => requests.push(request.url().replace(server.origin, '')))
  page.on('console', (message) => console.push(message.text()))
  return { page, requests, console }
}

test('class scripts carry the version, and no module is loaded under two addresses', async () => {
  const { page, requests } = await newPage()
  await page.goto(`${server.origin}/client/offlineLocal.html?1.0.3`)
  await page.waitForFunction(() => 'Client' in window)
  // The end of the pattern leaves out addresses such as '.json'.
  const scripts = requests.filter((path) => /\.js(\?|$)/.test(path))
  expect(scripts).toEqual(expect.arrayContaining(['/server/phone.js?1.0.3', '/server/app.js?1.0.3']))
  // A browser takes two addresses for two modules, each with its own state. '/server/phone.js' and
  // '/server/phone.js?1.0.3' would shrink to one entry of the set, which would then be smaller
  // than the list.
  expect(new Set(scripts.map((path) => path.split('?')[0])).size).toBe(scripts.length)
})

test('a page around the app can say which version it shows', async () => {
  const { page, requests } = await newPage()
  // Runs before the page's scripts, so they find a Client that holds nothing but the version.
  await page.addInitScript(() => Object.assign(window, { Client: { appVersion: '2.0' } }))
  await page.goto(`${server.origin}/client/offlineLocal.html`)
  await expect.poll(() => requests).toContain('/server/phone.js?2.0')
  await page.waitForFunction(() => 'mainFrame' in (window as unknown as { Client: object }).Client)
})

test('a script that fails to load ends the start', async () => {
  const { page, console } = await newPage()
  await page.route('**/server/phone.js*', (route) => route.abort())
  await page.goto(`${server.origin}/client/offlineLocal.html`)
  const message = `Error while loading script ${server.origin}/server/phone.js`
  await expect.poll(() => console.some((text) => text.startsWith(message))).toBe(true)
  // Checked only after the error was logged. toContain compares whole entries of the list, so it
  // looks for exactly this message.
  expect(console).not.toContain('Create App')
})
