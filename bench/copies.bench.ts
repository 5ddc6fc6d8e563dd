// Copies of many documents on a phone: whoever scrolls meanwhile should feel nothing, and the next day only what has
// changed should travel.

import type { BrowserContext, Page } from 'playwright-core'
import { joinCloud, registerDocuments } from '../runtime'
import { Application } from '../runtime/application/application'
import { PHONE_PORTS } from '../runtime/channel/phone/phoneSocket'
import { Sync } from '../runtime/channel/sync'
import { TOWN } from '../test/app/data/firstShops.cloud'
import { Shop } from '../test/app/data/shops'
import { Person } from '../test/app/data/signIn'
import { launchHastyBrowser } from '../test/support/browser'
import { startTestHost } from '../test/support/host'
import { ADA, openSampleDatabase } from '../test/support/sampleShops'
import type { Benchmark, Measurement } from './benchmark'
import { withPostgres } from './postgres'

const SHOPS = 30_000
const CHANGED = 10
/** It stands at the top of the list. */
const FIRST_NAME = 'A capo'
const PATIENCE = { timeout: 100_000 }
/** Milliseconds between two frames that people see as a stop. */
const FELT = 100

export const benchmarks: Benchmark[] = [
  {
    name: `the longest frame while ${SHOPS} documents are copied to a phone, by ${FELT} ms`,
    target: 1,
    run: measure,
  },
]

function measure(): Promise<Measurement> {
  return withPostgres(async (url) => {
    const server = await startTestHost({ database: { url, drop: () => Promise.resolve() } })
    const browser = await launchHastyBrowser()
    try {
      await addShops(url)
      const context = await browser.newContext({ locale: 'it-IT', viewport: { width: 400, height: 800 } })
      const start = performance.now()
      const first = await visit(context, server.origin, 'I negozi stanno arrivando.')
      const seconds = ((performance.now() - start) / 1000).toFixed(0)
      const bytes = first.received()
      const calm = await first.calm()
      await first.page.close()
      await renameShops(server.origin)
      const second = await visit(context, server.origin)
      await second.page.getByRole('button', { name: FIRST_NAME }).waitFor(PATIENCE)
      return {
        ratio: Math.max(...first.frames) / FELT,
        notes: `${seconds} s, ${show(first.frames)}; afterwards ${show(calm)}; ${kilobytes(bytes)} at first, ${kilobytes(second.received())} the next day`,
      }
    } finally {
      await browser.close()
      await server.stop()
    }
  })
}

async function addShops(url: string): Promise<void> {
  const sql = await openSampleDatabase(url)
  await sql.query(`
    insert into shop (id, title, sign, kind, town)
    select gen_random_uuid(), 'Bottega ' || number, 'BOTTEGA', 'Bar', '${TOWN}'
    from generate_series(1, ${SHOPS}) number`)
  await sql.end()
}

async function renameShops(origin: string): Promise<void> {
  const application = new Application({ offline: true })
  application.createSync = (session) => new Sync(session, PHONE_PORTS)
  registerDocuments(application, [Person, Shop])
  const phone = application.createSession()
  phone.sync!.serverUrl = origin
  joinCloud(phone, {})
  await Person.signIn(phone, ADA.login, ADA.password)
  for (let number = 1; number <= CHANGED; number++) {
    const [shop] = await Shop.loadCollection(phone, { title: `Bottega ${number}` })
    shop!.title = number === CHANGED ? FIRST_NAME : `Bottega ${number} e figli`
    if (!(await shop!.save())) throw new Error(shop!.getDocErrors())
  }
  phone.sync!.enabled = false
}

interface Visit {
  page: Page
  frames: number[]
  calm: () => Promise<number[]>
  received: () => number
}

async function visit(context: BrowserContext, origin: string, meanwhile?: string): Promise<Visit> {
  const page = await context.newPage()
  let received = 0
  page.on('websocket', (socket) => socket.on('framereceived', ({ payload }) => (received += payload.length)))
  await page.goto(origin)
  await page.getByRole('button', { name: 'Tasca' }).click()
  if (meanwhile) await page.getByText(meanwhile).waitFor(PATIENCE)
  await page.locator('.list li').nth(19).waitFor(PATIENCE)
  const frames = await scrollWhile(page, PATIENCE.timeout)
  return { page, frames, received: () => received, calm: () => scrollWhile(page, 5000, true) }
}

/** The times between the frames of somebody who scrolls until all copies are there. */
function scrollWhile(page: Page, longest: number, isCalm = false): Promise<number[]> {
  return page.evaluate(
    async ([end, goesOn]) => {
      const frames: number[] = []
      const last = performance.now() + end
      const scroller = document.querySelector('[class*=platform-]')!
      let step = 12
      let before = await new Promise(requestAnimationFrame)
      // The bundler gives functions here a helper that the page doesn't have.
      for (;;) {
        if (before > last) break
        if (!goesOn && document.body.innerText.includes('Tutti i negozi sono in tasca.')) break
        const top = scroller.scrollTop
        scroller.scrollTop += step
        if (scroller.scrollTop === top) step = -step
        const now = await new Promise<number>(requestAnimationFrame)
        frames.push(now - before)
        before = now
      }
      return frames
    },
    [longest, isCalm] as const,
  )
}

function show(frames: readonly number[]): string {
  const sorted = frames.toSorted((a, b) => b - a)
  const over = (limit: number): number => sorted.filter((time) => time > limit).length
  const worst = sorted.slice(0, 5).map((time) => time.toFixed(0))
  return `${frames.length} frames, slowest ${worst.join(', ')} ms, ${over(50)} over 50 ms, ${over(100)} over 100`
}

function kilobytes(bytes: number): string {
  return `${(bytes / 1000).toFixed(0)} kB`
}
