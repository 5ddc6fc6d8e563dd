// Somebody opens the app on a phone of little power with a slow network: for the first time, and again. A page written by hand
// shows the same shops under the same conditions.

import type { Browser, BrowserContext, Page } from 'playwright-core'
import { installTown } from '../test/support/borgochiaro'
import { launchBrowser } from '../test/support/browser'
import { startTestHost } from '../test/support/host'
import { LAUNCHER } from '../tools/town/tenant'
import { median } from './benchmark'
import type { Benchmark } from './benchmark'
import { withPostgres } from './postgres'

const ROUNDS = 5
const PHONE = { viewport: { width: 390, height: 780 }, hasTouch: true, isMobile: true, locale: 'it-IT' }
const LINE = { offline: false, latency: 150, downloadThroughput: 200_000, uploadThroughput: 94_000 }
const SLOWDOWN = 4
const BY_HAND = '/by-hand.html'
const SHOP = 'Da Gino'

interface Visit {
  /** Milliseconds until the shops stand there and take taps. */
  time: number
  /** Milliseconds until the shop is open that somebody has tapped at that moment. Only the app opens shops. */
  opened: number
  kilobytes: number
}

interface Visits {
  first: Visit
  second: Visit
}

export const benchmarks: Benchmark[] = [
  { name: 'the first visit on a slow phone, by three seconds', target: 1, run: () => compare('first', 3000) },
  { name: 'the second visit on a slow phone, by a second', target: 1, run: () => compare('second', 1000) },
]

let measured: Promise<{ ours: Visits[]; byHand: Visits[] }> | undefined

async function compare(which: keyof Visits, limit: number): ReturnType<Benchmark['run']> {
  measured ??= measure()
  const { ours, byHand } = await measured
  const middle = (visits: Visits[], value: keyof Visit): number =>
    median(visits.map((visit) => visit[which][value]))
  const describe = (visits: Visits[]): string =>
    `${middle(visits, 'time').toFixed(0)} ms and ${middle(visits, 'kilobytes').toFixed(0)} KB`
  const opened = `a shop that is tapped then is open after ${middle(ours, 'opened').toFixed(0)} ms`
  return {
    ratio: middle(ours, 'time') / limit,
    notes: `${describe(ours)}, a page by hand ${describe(byHand)}; ${opened}`,
  }
}

function measure(): Promise<{ ours: Visits[]; byHand: Visits[] }> {
  return withPostgres(async (url) => {
    let page = ''
    const server = await startTestHost({
      app: 'app',
      database: { url, drop: () => Promise.resolve() },
      install: installTown,
      environment: { LAUNCHER_ID: LAUNCHER },
      compressed: true,
      addresses: [
        {
          path: BY_HAND,
          answer: ({ response }) =>
            void response.writeHead(200, { 'content-type': 'text/html; charset=utf-8' }).end(page),
        },
      ],
    })
    const browser = await launchBrowser()
    try {
      page = await writeByHand(browser, server.origin)
      const [ours, byHand]: [Visits[], Visits[]] = [[], []]
      for (let i = 0; i < ROUNDS; i++) {
        ours.push(await visitTwice(browser, server.origin))
        byHand.push(await visitTwice(browser, server.origin + BY_HAND))
      }
      return { ours, byHand }
    } finally {
      await browser.close()
      await server.stop()
    }
  })
}

/** The names of the shops, as the app shows them, in plain tiles. */
async function writeByHand(browser: Browser, origin: string): Promise<string> {
  const page = await browser.newPage(PHONE)
  await page.goto(origin)
  await page.locator('.shop-tile').nth(11).waitFor()
  const names = await page.locator('.shop-tile h5').allTextContents()
  await page.close()
  const tiles = names.map((name) => `<button class="shop-tile">${name}</button>`).join('')
  return `<!doctype html><meta name="viewport" content="width=device-width"><style>
main{display:grid;grid-template-columns:1fr 1fr;gap:10px}.shop-tile{height:100px}</style><main>${tiles}</main>`
}

/** Whoever leaves a shop open comes back to it. So nothing is tapped in the visit before the second one. */
async function visitTwice(browser: Browser, address: string): Promise<Visits> {
  const [tapping, looking] = [await browser.newContext(PHONE), await browser.newContext(PHONE)]
  try {
    const first = await visit(tapping, address)
    await visit(looking, address, false)
    return { first, second: await visit(looking, address) }
  } finally {
    await tapping.close()
    await looking.close()
  }
}

async function visit(context: BrowserContext, address: string, taps = true): Promise<Visit> {
  const page = await context.newPage()
  const devTools = await context.newCDPSession(page)
  let bytes = 0
  devTools.on('Network.loadingFinished', ({ encodedDataLength }) => (bytes += encodedDataLength))
  await devTools.send('Network.enable')
  await devTools.send('Network.emulateNetworkConditions', LINE)
  await devTools.send('Emulation.setCPUThrottlingRate', { rate: SLOWDOWN })
  await page.addInitScript(noteShown)
  await page.goto(address, { waitUntil: 'commit' })
  const shown = await page.waitForFunction(() => Reflect.get(globalThis, 'shownAt') as unknown)
  const time = Number(await shown.jsonValue())
  const kilobytes = bytes / 1024
  const opened = taps && !address.endsWith(BY_HAND) ? await openShop(page) : 0
  await page.locator('#first-look').waitFor({ state: 'detached' })
  // The app loads its other screens.
  if (!taps) await page.waitForLoadState('networkidle')
  await page.close()
  return { time, opened, kilobytes }
}

/** The page notes it by itself, because a slow page takes long to answer questions from outside. */
function noteShown(): void {
  const timer = setInterval(() => {
    const isPainted = performance.getEntriesByName('first-contentful-paint').length > 0
    const tiles = document.querySelectorAll('.shop-tile')
    if (tiles.length < 12 || !isPainted || document.querySelector('ion-loading')) return
    clearInterval(timer)
    const places = Array.from(tiles, (tile) => [tile.textContent, tile.getBoundingClientRect().toJSON()])
    Object.assign(globalThis, { shownAt: performance.now(), places: Object.fromEntries(places) })
  }, 5)
}

async function openShop(page: Page): Promise<number> {
  // Not asked for now, because the app may just be putting its own tiles in the place of the first ones.
  const { x, y } = (await page.evaluate((shop) => Reflect.get(globalThis, 'places')[shop], SHOP)) as DOMRect
  await page.touchscreen.tap(x + 20, y + 20)
  const opened = await page.waitForFunction(
    (shop) => document.getElementById('app-ui')!.innerText.startsWith(`${shop}\n`) && performance.now(),
    SHOP,
    { polling: 'raf' },
  )
  return Number(await opened.jsonValue())
}
