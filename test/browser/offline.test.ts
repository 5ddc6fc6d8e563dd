// The app on the home screen, and in a lift.

import type { Browser, BrowserContext, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import type { Client } from '../../client/client'
import { LAUNCHER } from '../../app/served/town/tenant'
import { installTown } from '../support/borgochiaro'
import { launchBrowser } from '../support/browser'
import { openHome } from '../support/homeScreen'
import { startTestHost } from '../support/host'
import type { TestHost } from '../support/host'
import { startRelay } from '../support/relay'

/**
 * Checks what the app keeps in the browser and how it behaves when the network is gone, silent or
 * back. The server answers two addresses from variables of this module, `colours` and
 * `isStarting`, so a test changes the server by assigning to them. Three tests share `page` and
 * what its service worker has stored, which makes their order matter; the two about a silent
 * network open pages of their own in the same context.
 */
let server: TestHost
let browser: Browser
let context: BrowserContext
let page: Page
/** What the server has in place of the app's colours and of its page. */
let colours = '/* old */'
let isStarting = false

beforeAll(async () => {
  server = await startTestHost({
    app: 'app',
    install: installTown,
    environment: { LAUNCHER_ID: LAUNCHER },
    compressed: true,
    addresses: [
      {
        path: '/client/palette.css',
        // `colours` is read at each request, so an assignment takes effect without a restart.
        // `no-cache` makes the browser ask again before it uses a stored copy.
        answer: ({ response }) =>
          void response
            .writeHead(200, { 'content-type': 'text/css', 'cache-control': 'no-cache' })
            .end(colours),
      },
      {
        path: '/',
        // While `isStarting` is false this writes nothing and returns false, and the server's own
        // page is sent. Otherwise it answers 502, as a proxy does in front of a server that isn't
        // up.
        answer: ({ response }) => isStarting && Boolean(response.writeHead(502).end('Bad gateway')),
      },
    ],
  })
  browser = await launchBrowser()
  context = await browser.newContext({
    locale: 'it-IT',
    viewport: { width: 390, height: 844 },
    hasTouch: true,
  })
  page = await context.newPage()
})
afterAll(async () => {
  await browser.close()
  await server.stop()
})

test('an app that was used once shows its home screen without a network, says so, and goes on when there is one', async () => {
  const asked: string[] = []
  // The listener is there before the page opens, so the list also holds the very first requests.
  page.on('request', (request) => asked.push(request.url()))
  await openHome(page, server.origin)
  expect(asked.filter((address) => /serviceWorker|webmanifest|app-icon/.test(address))).toEqual([])

  // Up to here nothing for the home screen may have been asked for. This first touch comes before
  // the wait for the service worker.
  await page.touchscreen.tap(5, 5)
  await page.evaluate(async () => {
    // `ready` resolves only with an active worker. Going offline earlier could leave the reload
    // without anything that answers.
    await navigator.serviceWorker.ready
    // Not every app stores who uses it.
    localStorage.clear()
  })
  await context.setOffline(true)
  await page.reload()
  await page.getByText('Connessione non disponibile').waitFor()
  await page.getByText('Attività in evidenza').first().waitFor()
  // Nothing moves while a screen waits for its widgets.
  await page.evaluate(async () => {
    const { Client: client } = window as unknown as { Client: Client }
    // Loading the widgets while offline works only if their scripts were stored too, although no
    // screen has used them yet.
    for (const name of ['Gmap', 'StripeInput']) await client.widgets.load(client, name)
  })
  await context.setOffline(false)
  // The text below was already there offline and proves nothing alone. That `#first-look` has gone
  // shows that the app went on.
  await page.locator('#first-look').waitFor({ state: 'detached' })
  await page.getByText('Attività in evidenza').first().waitFor()
})

test('a newer page has its own looks, not the kept ones; while the server starts, the kept app opens', async () => {
  const looksAfterReload = async (): Promise<string> => {
    await page.reload()
    await page.getByText('Attività in evidenza').first().waitFor()
    // The page itself fetches the file, so the answer takes the same way through the service
    // worker as its own looks do.
    return page.evaluate(async () => (await fetch('palette.css')).text())
  }
  colours = '/* new */'
  // A busy machine may answer so late that the kept app opens.
  await expect.poll(looksAfterReload).toBe('/* new */')

  isStarting = true
  // Only the page at '/' fails now, and the server would still give the new colours. The kept page
  // nevertheless gets the old ones that were stored with it, so page and looks stay together.
  expect(await looksAfterReload()).toBe('/* old */')
  // The server is shared, and the later tests need its page again.
  isStarting = false
})

test('a stored app says that it waits for a network that is there and answers nothing', async () => {
  const silent = await context.newPage()
  let hasGivenUp = false
  // A routed socket that nobody connects to the server stays open and silent. Its close handler
  // tells when the page has given up.
  await silent.routeWebSocket(/socket\.io/, (socket) => socket.onClose(() => (hasGivenUp = true)))
  await silent.goto(`${server.origin}/index.html`)
  await silent.getByText('Connessione in corso').waitFor()
  // That takes half a minute.
  expect(hasGivenUp).toBe(false)
  await silent.close()
})

test('whoever waits for a shop in a silent network can go back with the page’s arrow, and on with what he sees there', async () => {
  const relay = await startRelay(() => Number(new URL(server.origin).port))
  onTestFinished(() => relay.close())
  const silent = await context.newPage()
  await openHome(silent, `http://127.0.0.1:${relay.port}`)
  await silent.getByText('Chiudi', { exact: true }).tap()
  const shop = silent.locator('h5', { hasText: 'Bar Centrale' })
  // The freeze comes before the tap, so the request for the shop gets no answer and the cover
  // stays.
  relay.freeze('all')
  await shop.tap()
  await silent.getByText('Caricamento dati...').waitFor()
  const arrow = silent.locator('.back-button').last()
  // The poll compares each place with the one before and stores it in the same expression. The
  // first look meets the empty text and fails, so the arrow has to rest for a second.
  let place = ''
  // It slides in with its page, and the app ignores taps on what nobody can have seen.
  await expect
    .poll(async () => place === (place = JSON.stringify(await arrow.boundingBox())), { interval: 1000 })
    .toBe(true)
  // The cover takes that as a step back.
  await arrow.tap({ force: true })
  await silent.getByText('Caricamento dati...').waitFor({ state: 'detached' })
  relay.cut()
  // The same shop is tapped again after the cut, and this time its content has to come.
  await shop.tap()
  await silent.getByText('Caffetteria').waitFor()
  await silent.close()
})

test('the browser finds nothing that keeps it from the home screen', async () => {
  // The manifest's link is waited for after a touch, because the page doesn't ask for the manifest
  // before one.
  await page.touchscreen.tap(5, 5)
  await page.locator('link[rel=manifest]').waitFor({ state: 'attached' })
  const devTools = await context.newCDPSession(page)
  const { installabilityErrors } = await devTools.send('Page.getInstallabilityErrors')
  // A window without traces can't keep anything.
  expect(installabilityErrors.map(({ errorId }) => errorId).filter((id) => id !== 'in-incognito')).toEqual([])
})
