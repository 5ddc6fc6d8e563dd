// A customer opens the app's screens: on a slow network, and on a phone of little power.

import type { BrowserContext, Page } from 'playwright-core'
import { installTown } from '../test/support/borgochiaro'
import { launchHastyBrowser } from '../test/support/browser'
import { startTestHost } from '../test/support/host'
import { startRelay } from '../test/support/relay'
import { LAUNCHER } from '../app/served/town/tenant'
import { median } from './benchmark'
import type { Benchmark, Measurement } from './benchmark'
import { withPostgres } from './postgres'

const LATE = 50
const ROUNDS = 5
const PATIENCE = 1000
/** A list has elements for the rows near the screen alone. */
const SEEN_SHOPS = 5
const PHONE = { viewport: { width: 390, height: 780 }, hasTouch: true, isMobile: true, locale: 'it-IT' }

/** How many times slower the processor runs. */
const SLOWER = 4
const SLOW_ROUNDS = 3
/** In milliseconds. */
const IMMEDIATE = 300
/** What is tapped, one after the other, and a text that only the new screen has. */
const PURCHASE = [
  ['Bar Centrale', 'Caffetteria'],
  ['Caffetteria', 'Espresso'],
  ['Espresso', 'Prezzo:'],
  ['Vai al Carrello', 'Invia ordine'],
] as const
const MENU = [
  ['Account', 'Password dimenticata?'],
  ['Categorie commerciali', 'Fatto a mano'],
  ['Contatti', '0000 100100'],
  ['Info', 'Come funziona'],
  ['Coupon', 'usa ora'],
  ['News', 'Il mercato del sabato'],
  ['Condividi App', "Condividi l'app"],
  ['Privacy e condizioni', 'Condizioni di vendita'],
] as const

export const benchmarks: Benchmark[] = [
  {
    name: `the slowest of home, list and shop, ${LATE} ms from the cloud, by a second`,
    target: 1,
    run: () => inTown(LATE, measureLateCloud),
  },
  {
    name: `the slowest screen after a tap, processor slowed ${SLOWER} times, by ${IMMEDIATE} ms`,
    target: 1,
    run: () => inTown(0, measureSlowPhone),
  },
]

type Open = (button: string, text: string) => Promise<void>
type MeasureTown = (context: BrowserContext, address: string) => Promise<Measurement>

function inTown(late: number, measure: MeasureTown): Promise<Measurement> {
  return withPostgres(async (url) => {
    const database = { url, drop: () => Promise.resolve() }
    const server = await startTestHost({
      app: 'app',
      database,
      install: installTown,
      environment: { LAUNCHER_ID: LAUNCHER },
    })
    const relay = await startRelay(() => Number(new URL(server.origin).port), late)
    const browser = await launchHastyBrowser()
    try {
      return await measure(await browser.newContext(PHONE), `http://127.0.0.1:${relay.port}/`)
    } finally {
      await browser.close()
      await relay.close()
      await server.stop()
    }
  })
}

async function measureLateCloud(context: BrowserContext, address: string): Promise<Measurement> {
  const times: Record<'home' | 'list' | 'shop', number[]> = { home: [], list: [], shop: [] }
  for (let i = 0; i <= ROUNDS; i++) {
    const page = await context.newPage()
    await page.goto(address, { waitUntil: 'commit' })
    const home = await timeUntil(page, '.shop-tile', 12)
    await closeOffer(page)
    const list = await timeOfTap(page, ':text("Vedi tutto")', '.shop-card', SEEN_SHOPS)
    const shop = await timeOfTap(page, '.shop-card', '.beside:has(.shop-hero) ~ ion-list .category-circle', 2)
    await forget(page, address)
    // The first round has nothing in the browser's cache.
    if (i > 0)
      for (const [name, time] of Object.entries({ home, list, shop })) times[name as 'home'].push(time)
  }
  const middles = Object.entries(times).map(([name, all]) => [name, median(all)] as const)
  return {
    ratio: Math.max(...middles.map(([, time]) => time)) / 1000,
    notes: middles.map(([name, time]) => `${name} ${time.toFixed(0)} ms`).join(', '),
  }
}

async function measureSlowPhone(context: BrowserContext, address: string): Promise<Measurement> {
  const times = new Map<string, number[]>()
  const visit = async (work: (page: Page, open: Open) => Promise<void>): Promise<void> => {
    const page = await context.newPage()
    const devTools = await context.newCDPSession(page)
    await page.goto(address)
    await closeOffer(page)
    // The first wait brings the driver's own script into the page. That takes as long as a small screen.
    await page.waitForFunction(() => true)
    await work(page, async (button, text) => {
      await page.waitForTimeout(PATIENCE)
      await devTools.send('Emulation.setCPUThrottlingRate', { rate: SLOWER })
      const time = await timeOfScreen(page, button, text)
      await devTools.send('Emulation.setCPUThrottlingRate', { rate: 1 })
      times.set(button, [...(times.get(button) ?? []), time])
    })
    await forget(page, address)
  }
  for (let i = 0; i < SLOW_ROUNDS; i++) {
    await visit(async (page, open) => {
      for (const [button, text] of PURCHASE) {
        if (button === 'Vai al Carrello') {
          // Until the product stands in its place, taps count for nothing.
          await page.waitForTimeout(PATIENCE)
          await page.getByText('Aggiungi al tuo ordine').last().tap()
        }
        await open(button, text)
      }
    })
    await visit(async (page, open) => {
      for (const [button, text] of MENU) {
        await page.waitForTimeout(PATIENCE)
        await page.locator('.bar-button-menutoggle:visible').tap()
        await open(button, text)
        await page.goBack()
      }
    })
  }
  const middles = [...times].map(([button, all]) => [button, median(all)] as const)
  return {
    ratio: Math.max(...middles.map(([, time]) => time)) / IMMEDIATE,
    notes: middles.map(([button, time]) => `${button} ${time.toFixed(0)} ms`).join(', '),
  }
}

/** Otherwise the next visit begins where this one ends. The app itself must be gone, or it would note again where it is. */
async function forget(page: Page, address: string): Promise<void> {
  await page.goto(`${address}client/ionic/md.css`)
  await page.evaluate(() => localStorage.clear())
  await page.context().clearCookies()
  await page.close()
}

/** Taps count once people could have read the offer. */
async function closeOffer(page: Page): Promise<void> {
  const button = page.getByText('Chiudi', { exact: true }).last()
  await button.waitFor()
  await page.waitForTimeout(PATIENCE)
  await button.tap()
}

/** From the tap to the frame that shows a screen with the text. */
async function timeOfScreen(page: Page, button: string, text: string): Promise<number> {
  await markTap(page)
  await page.getByText(button, { exact: true }).filter({ visible: true }).last().tap()
  const found = await page.waitForFunction(
    (wanted) => {
      const screens = [...document.querySelectorAll<HTMLElement>('nav-pages > ion-nav')]
      const isThere = screens.some(
        ({ style, textContent }) => style.display !== 'none' && textContent.includes(wanted),
      )
      if (!isThere || document.querySelector('ion-loading')) return undefined
      return performance.now() - performance.getEntriesByName('tap').at(-1)!.startTime
    },
    text,
    { polling: 'raf' },
  )
  return found.jsonValue() as Promise<number>
}

async function timeOfTap(page: Page, button: string, shown: string, count: number): Promise<number> {
  await page.waitForTimeout(PATIENCE)
  await markTap(page)
  await page.locator(button).filter({ visible: true }).first().tap()
  return timeUntil(page, shown, count)
}

/** Since the last tap, or since the page was asked for: so many stand there and nothing covers them. */
function timeUntil(page: Page, shown: string, count: number): Promise<number> {
  return page
    .waitForFunction(
      ([selector, wanted]) => {
        const isThere = document.querySelectorAll(selector).length >= wanted
        if (!isThere || document.querySelector('ion-loading')) return undefined
        return performance.now() - (performance.getEntriesByName('tap').at(-1)?.startTime ?? 0)
      },
      [shown, count] as const,
      { polling: 'raf' },
    )
    .then((found) => found.jsonValue() as Promise<number>)
}

function markTap(page: Page): Promise<void> {
  return page.evaluate(() =>
    document.addEventListener('pointerdown', () => performance.mark('tap'), { once: true, capture: true }),
  )
}
