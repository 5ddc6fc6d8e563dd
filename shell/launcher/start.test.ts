// The launcher's start in a browser, where its files come over the network.

import type { Browser } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { launchBrowser } from '../../test/support/browser'
import { serveFolder, serveLauncher, smallAppIn } from '../../test/support/launcherPages'
import type { LauncherPages } from '../../test/support/launcherPages'

/** One of each kind. */
const FILES = [
  'launcher.css',
  'launcher.js',
  'chunks/chunk-',
  'chunks/phone-',
  'files.js',
  'shell/configuration.json',
  'chunks/lscookies-',
  'frame.html',
  'offlineLocal.html',
]

/**
 * One browser and one set of served pages do for both tests. Each test opens contexts of its own,
 * so that no cache or cookie passes from one to the other.
 */
let browser: Browser
let pages: LauncherPages
beforeAll(async () => {
  ;[browser, pages] = await Promise.all([launchBrowser(), serveLauncher()])
})
afterAll(async () => {
  await browser.close()
  await pages.close()
})

test('opens the app whichever of its first requests gets lost', async () => {
  const start = async (name: string): Promise<void> => {
    const lost: string[] = []
    // True once only, for the first path that contains the name. The path is kept in `lost`, so a
    // second request for the same file gets false and a retry can succeed.
    const isLost = (path: string): boolean => lost.length === 0 && path.includes(name) && lost.push(path) > 0
    const server = await serveFolder(pages.folder, isLost)
    const context = await browser.newContext()
    const page = await context.newPage()
    await page.goto(`${server.origin}/shell/`)
    const app = await smallAppIn(page)
    expect(await app.innerText('body')).toContain('A small app')
    // The first 1 shows that the name did match a request; otherwise the test would pass with
    // nothing lost. The second shows that the page ends up with exactly one style sheet.
    expect([lost.length, await page.evaluate(() => document.styleSheets.length)]).toEqual([1, 1])
    await context.close()
    await server.close()
  }
  await Promise.all(FILES.map(start))
})

test('opens the app also when its page is loaded past the browser’s cache', async () => {
  const context = await browser.newContext()
  const page = await context.newPage()
  await page.goto(pages.address)
  await smallAppIn(page)
  // Waiting begins before the reload is sent, since the event could otherwise pass unheard.
  const loaded = page.waitForEvent('load')
  await (await context.newCDPSession(page)).send('Page.reload', { ignoreCache: true })
  await loaded
  await smallAppIn(page)
  await context.close()
})
