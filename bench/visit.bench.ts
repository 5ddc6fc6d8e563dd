// Somebody opens the app on a phone of little power with a slow network: for the first time, and again. A page written by hand
// shows the same shops under the same conditions.

import type { Browser, BrowserContext, Page } from 'playwright-core'
import { installTown } from '../test/support/borgochiaro'
import { launchBrowser } from '../test/support/browser'
import { startTestHost } from '../test/support/host'
import { LAUNCHER } from '../app/served/town/tenant'
import { median } from './benchmark'
import type { Benchmark } from './benchmark'
import { withPostgres } from './postgres'

const ROUNDS = 5
const PHONE = { viewport: { width: 390, height: 780 }, hasTouch: true, isMobile: true, locale: 'it-IT' }
const LINE = { offline: false, latency: 150, downloadThroughput: 200_000, uploadThroughput: 94_000 }
const SLOWDOWN = 4
const BY_HAND = '/by-hand.html'
const SHOP = 'Da Gino'
const KIND = 'Fritti'

interface Visit {
  /** Milliseconds until the shops stand there and take taps. */
  time: number
  /** Milliseconds from a tap at that moment until the shop is open and takes taps. Only the app opens shops. */
  opened: number
  /** Milliseconds until the first look has gone and the app itself takes every tap. Only when nobody has tapped before. */
  stands: number
  kilobytes: number
}

interface Visits {
  first: Visit
  second: Visit
}

type Time = 'opened' | 'stands'

export const benchmarks: Benchmark[] = [
  { name: 'the first visit on a slow phone, by 0.7 seconds', target: 1, run: () => compare('first', 700) },
  { name: 'the second visit on a slow phone, by 0.7 seconds', target: 1, run: () => compare('second', 700) },
  {
    name: 'a tapped shop is open on the first visit, by 1.5 seconds',
    target: 1,
    run: () => compareTime('first', 'opened', 1500, 'after the tap'),
  },
  {
    name: 'a tapped shop is open on the second visit, by a second',
    target: 1,
    run: () => compareTime('second', 'opened', 1000, 'after the tap'),
  },
  {
    name: 'the app itself runs on the first visit, by 4 seconds',
    target: 1,
    run: () => compareTime('first', 'stands', 4000),
  },
  {
    name: 'the app itself runs on the second visit, by 2.5 seconds',
    target: 1,
    run: () => compareTime('second', 'stands', 2500),
  },
]

let measured: Promise<{ ours: Visits[]; byHand: Visits[] }> | undefined

async function compare(which: keyof Visits, limit: number): ReturnType<Benchmark['run']> {
  const { ours, byHand } = await visits()
  const describe = (all: Visits[]): string =>
    `${middle(all, which, 'time').toFixed(0)} ms and ${middle(all, which, 'kilobytes').toFixed(0)} KB`
  return {
    ratio: middle(ours, which, 'time') / limit,
    notes: `${describe(ours)}, a page by hand ${describe(byHand)}`,
  }
}

async function compareTime(
  which: keyof Visits,
  value: Time,
  limit: number,
  since = '',
): ReturnType<Benchmark['run']> {
  const { ours } = await visits()
  const time = middle(ours, which, value)
  return { ratio: time / limit, notes: `${time.toFixed(0)} ms ${since}`.trim() }
}

function middle(all: Visits[], which: keyof Visits, value: keyof Visit): number {
  return median(all.map((visits) => visits[which][value]))
}

function visits(): Promise<{ ours: Visits[]; byHand: Visits[] }> {
  measured ??= measure()
  return measured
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

/**
 * Three people come. One taps at once, one when he comes again, and one never. Whoever leaves a shop open comes back to it, so
 * nothing is tapped in the visit before a second one.
 */
async function visitTwice(browser: Browser, address: string): Promise<Visits> {
  const people = await Promise.all([1, 2, 3].map(() => browser.newContext(PHONE)))
  const [tapping, returning, looking] = people as [BrowserContext, BrowserContext, BrowserContext]
  try {
    const first = await visit(tapping, address)
    await visit(returning, address, false)
    const second = await visit(returning, address)
    const [{ stands }, { stands: standsAgain }] = [
      await visit(looking, address, false),
      await visit(looking, address, false),
    ]
    return { first: { ...first, stands }, second: { ...second, stands: standsAgain } }
  } finally {
    for (const person of people) await person.close()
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
  const stood = await page.waitForFunction(() => Reflect.get(globalThis, 'standsAt') as unknown)
  const stands = Number(await stood.jsonValue())
  // The app loads its other screens.
  if (!taps) await page.waitForLoadState('networkidle')
  await page.close()
  return { time, opened, stands, kilobytes }
}

/** The page notes it by itself, because a slow page takes long to answer questions from outside. */
function noteShown(): void {
  const timer = setInterval(() => {
    const isPainted = performance.getEntriesByName('first-contentful-paint').length > 0
    const tiles = document.querySelectorAll('.shop-tile')
    if (tiles.length < 12 || !isPainted || document.querySelector('ion-loading')) return
    clearInterval(timer)
    const whenGone = setInterval(() => {
      if (document.getElementById('first-look')) return
      clearInterval(whenGone)
      Object.assign(globalThis, { standsAt: performance.now() })
    }, 20)
    const places = Array.from(tiles, (tile) => [tile.textContent, tile.getBoundingClientRect().toJSON()])
    Object.assign(globalThis, { shownAt: performance.now(), places: Object.fromEntries(places) })
  }, 5)
}

async function openShop(page: Page): Promise<number> {
  // Not asked for now, because the app may just be putting its own tiles in the place of the first ones.
  const { x, y } = (await page.evaluate((shop) => Reflect.get(globalThis, 'places')[shop], SHOP)) as DOMRect
  await page.evaluate(() =>
    addEventListener('pointerdown', ({ timeStamp }) => Object.assign(globalThis, { tappedAt: timeStamp }), {
      capture: true,
      once: true,
    }),
  )
  await page.touchscreen.tap(x + 20, y + 20)
  const opened = await page.waitForFunction(isOpen, { shop: SHOP, kind: KIND }, { polling: 'raf' })
  return Number(await opened.jsonValue())
}

/** The shop's name stands there, and nothing lies over one of its kinds of goods. Gives the time since the tap. */
function isOpen({ shop, kind }: { shop: string; kind: string }): number | false {
  const row = [...document.querySelectorAll('.item')].findLast(
    ({ textContent }) => textContent.trim() === kind,
  )
  const { x, y, width, height } = row?.getBoundingClientRect() ?? new DOMRect()
  const top = document.elementFromPoint(x + width / 2, y + height / 2)
  const isThere = document.getElementById('app-ui')!.innerText.includes(`${shop}\n`)
  return isThere && row?.contains(top) === true && performance.now() - Reflect.get(globalThis, 'tappedAt')
}
