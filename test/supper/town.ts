// The town with all its services on this machine, and a bad network between it and the phones.

import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Browser, Page } from 'playwright-core'
import pg from 'pg'
import { startTemporaryPostgres } from '../../tools/database/embeddedPostgres'
import { startStandIns } from '../../tools/standIns/start'
import type { RunningStandIns } from '../../tools/standIns/start'
import { LAUNCHER } from '../../app/served/town/tenant'
import { installTown } from '../support/borgochiaro'
import { launchHastyBrowser } from '../support/browser'
import { startTestHost } from '../support/host'
import type { TestHost } from '../support/host'
import { startRelay } from '../support/relay'
import type { Relay } from '../support/relay'
import { WholeOutbox } from '../storm/storm'

const PHONE = { viewport: { width: 390, height: 780 }, hasTouch: true, isMobile: true, locale: 'it-IT' }

export interface SupperTown {
  sql: pg.Client
  server: TestHost
  relay: Relay
  outbox: WholeOutbox
  standIns: RunningStandIns
  /** A new phone, which nobody has used. */
  openPhone(): Promise<Page>
  close(): Promise<void>
}

export async function openTown(): Promise<SupperTown> {
  const folder = await mkdtemp(join(tmpdir(), 'supper-'))
  const postgres = await startTemporaryPostgres()
  const outbox = new WholeOutbox()
  const standIns = await startStandIns(folder, outbox)
  // The relay comes before the host because the host's environment needs the relay's port. The
  // callback reads `server` only when it is called, and a call before the host has started would
  // throw, as the constant isn't set yet.
  const relay = await startRelay(() => server.host.port)
  const address = `http://localhost:${relay.port}`
  // The host receives the way to stop Postgres together with its URL, which is why `close` below
  // has no step of its own for the database.
  const server = await startTestHost({
    app: 'app',
    workers: 4,
    database: { url: postgres.url, drop: () => postgres.stop() },
    install: installTown,
    environment: { ...standIns.environment, LAUNCHER_ID: LAUNCHER, PUBLIC_URL: address },
    addresses: standIns.addresses,
  })
  const sql = new pg.Client(postgres.url)
  await sql.connect()
  const browser: Browser = await launchHastyBrowser()
  return {
    sql,
    server,
    relay,
    outbox,
    standIns,
    // A new context for each phone keeps cookies and storage apart, so two phones of one town can
    // belong to different users.
    async openPhone() {
      const page = await (await browser.newContext(PHONE)).newPage()
      page.setDefaultTimeout(5000)
      // Functions that are sent to the page call it.
      await page.addInitScript('globalThis.__name = (named) => named')
      // With `commit` the page is handed over as soon as its document begins to arrive, so callers
      // wait themselves for what they need. The minute given here replaces the five seconds that
      // hold for later steps.
      await page.goto(`${address}/`, { waitUntil: 'commit', timeout: 60_000 })
      return page
    },
    // From the outside in: the phones go before the relay and the host that answer them, and the
    // SQL client leaves before the host stops.
    async close() {
      await browser.close()
      await sql.end()
      await relay.close()
      await server.stop()
      await standIns.stop()
      await rm(folder, { recursive: true })
    },
  }
}
