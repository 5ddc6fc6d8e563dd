// A customer opens the app, all 45 shops of the town and one of them, while everything that the cloud sends is late.

import type { Page } from 'playwright-core'
import { installTown } from '../test/support/borgochiaro'
import { launchBrowser } from '../test/support/browser'
import { startTestHost } from '../test/support/host'
import { startRelay } from '../test/support/relay'
import { LAUNCHER } from '../tools/town/tenant'
import { median } from './benchmark'
import type { Benchmark, Measurement } from './benchmark'
import { withPostgres } from './postgres'

const LATE = 50
const ROUNDS = 5
const PATIENCE = 1000
const PHONE = { viewport: { width: 390, height: 780 }, hasTouch: true, isMobile: true, locale: 'it-IT' }

export const benchmarks: Benchmark[] = [
  { name: `the slowest of home, list and shop, ${LATE} ms from the cloud, by a second`, target: 1, run },
]

function run(): Promise<Measurement> {
  return withPostgres(async (url) => {
    const database = { url, drop: () => Promise.resolve() }
    const server = await startTestHost({
      app: 'server/classes',
      database,
      install: installTown,
      environment: { LAUNCHER_ID: LAUNCHER },
    })
    const relay = await startRelay(() => Number(new URL(server.origin).port), LATE)
    const browser = await launchBrowser()
    try {
      const context = await browser.newContext(PHONE)
      const times: Record<'home' | 'list' | 'shop', number[]> = { home: [], list: [], shop: [] }
      for (let i = 0; i <= ROUNDS; i++) {
        const page = await context.newPage()
        await page.goto(`http://127.0.0.1:${relay.port}/`, { waitUntil: 'commit' })
        const home = await timeUntil(page, '.shop-tile', 12)
        await page.waitForTimeout(PATIENCE)
        await page.getByText('Chiudi', { exact: true }).last().tap()
        const list = await timeOfTap(page, ':text("Vedi tutto")', '.shop-card', 45)
        const shop = await timeOfTap(page, '.shop-card', '.shop-hero ~ ion-list .category-circle', 2)
        // Otherwise the next round begins where this one ends.
        await page.evaluate(() => localStorage.clear())
        await context.clearCookies()
        await page.close()
        // The first round has nothing in the browser's cache.
        if (i > 0)
          for (const [name, time] of Object.entries({ home, list, shop })) times[name as 'home'].push(time)
      }
      const middles = Object.entries(times).map(([name, all]) => [name, median(all)] as const)
      return {
        ratio: Math.max(...middles.map(([, time]) => time)) / 1000,
        notes: middles.map(([name, time]) => `${name} ${time.toFixed(0)} ms`).join(', '),
      }
    } finally {
      await browser.close()
      await relay.close()
      await server.stop()
    }
  })
}

async function timeOfTap(page: Page, button: string, shown: string, count: number): Promise<number> {
  await page.waitForTimeout(PATIENCE)
  await page.evaluate(() =>
    document.addEventListener('pointerdown', () => performance.mark('tap'), { once: true, capture: true }),
  )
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
