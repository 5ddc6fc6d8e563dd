// The built page of the phone, from its scripts to the app's first screen.

import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import { buildAll, publicFolder } from '../tools/build'
import { servePages } from '../tools/pageServer'
import type { PageServer } from '../tools/pageServer'
import { launchBrowser } from './support/browser'

/** The page of a native shell that keeps one cookie and notes what the app shows when it says that it has started. */
const SHELL = `<script>
  const heard = []
  addEventListener('message', ({ data, source }) => {
    if (data.id === 'getCookies') {
      heard.push(data)
      const answer = { source: 'shell', client: true, id: 'startWithCookies', cnt: { guest: '1' } }
      source.postMessage(answer, origin)
    }
    if (data.viewmsg === 'appStarted') {
      heard.push({ screen: source.document.querySelector('h1')?.textContent })
      document.title = 'started'
    }
  })
</script>
<iframe src="client/offlineLocal.html"></iframe>`

let folder: string
let server: PageServer
let browser: Browser

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'pages-'))
  await buildAll({ folder })
  // Port 0 lets the system choose a free one, so the tests take the address from `server.origin`.
  server = await servePages({ folder: publicFolder({ folder }), port: 0 })
  browser = await launchBrowser()
})

afterAll(async () => {
  // The browser goes first, so that no page still asks the server while it closes. The folder goes
  // last, because the server reads from it.
  await browser.close()
  await server.close()
  await rm(folder, { recursive: true })
})

/**
 * The two lists go on filling after they are returned, so a test reads them once its waits are
 * over. The listeners are there before the test navigates; otherwise the first requests would be
 * missed.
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
  // Wait for the global before looking at the requests, or the list could still lack some scripts.
  await page.waitForFunction(() => 'Client' in window)
  const scripts = requests.filter((path) => /\.js(\?|$)/.test(path))
  expect(scripts.filter((path) => path.startsWith('/server/'))).toEqual([
    '/server/phone.js?1.0.3',
    '/server/app.js?1.0.3',
  ])
  // Without their queries, `/server/app.js?1.0.3` and `/server/app.js` become the same path. The
  // set would then be smaller than the list.
  expect(new Set(scripts.map((path) => path.split('?')[0])).size).toBe(scripts.length)
})

test('typing and a click whose handler waits change the screen', async () => {
  const { page, console } = await newPage()
  await page.goto(server.origin)
  await page.getByPlaceholder('Come ti chiami?').click()
  await page.keyboard.type('Zoé')
  await page.getByRole('button', { name: 'Saluta' }).click()
  await page.getByText('Piacere, Zoé').waitFor()
  expect(console).toEqual(['Create App'])
})

test('a native shell gives the cookies and hears that the app has started when its screen shows', async () => {
  // This page needs a user agent of its own, with the `wv` that marks an Android web view, so it
  // doesn't come from `newPage`.
  const page = await browser.newPage({
    userAgent: 'Mozilla/5.0 (Linux; Android 13; Pixel 7; wv) Chrome/114.0 Mobile Safari/537.36',
  })
  onTestFinished(() => page.close())
  // The route answers under the server's own origin. The shell can therefore read the heading
  // inside its frame, which a browser forbids between different origins.
  await page.route('**/shell.html', (route) => route.fulfill({ contentType: 'text/html', body: SHELL }))
  await page.goto(`${server.origin}/shell.html`)
  // The shell sets the title last, after it has noted the screen, so `heard` is complete by then.
  await page.waitForFunction(() => document.title === 'started')
  expect(await page.evaluate('heard')).toEqual([
    { obj: 'device-lscookies', id: 'getCookies', cnt: { mode: 'startWithCookies' } },
    { screen: 'Buongiorno!' },
  ])
})

test('a script that fails to load ends the start', async () => {
  const { page, requests, console } = await newPage()
  await page.route('**/server/phone.js*', (route) => route.abort())
  await page.goto(`${server.origin}/client/offlineLocal.html`)
  const message = `Error while loading script ${server.origin}/server/phone.js`
  // The message can come after `goto` has returned, so this polls. Only its beginning is compared.
  await expect.poll(() => console.some((text) => text.startsWith(message))).toBe(true)
  // The app's script, which follows the phone's in a normal start, isn't even requested.
  expect(requests.filter((path) => path.startsWith('/server/'))).toEqual(['/server/phone.js'])
  expect(console).not.toContain('Create App')
})
