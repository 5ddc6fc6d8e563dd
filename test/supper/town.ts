// The town with all its services on this machine, a bad line to it, and people who want their supper.

import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Browser, Page } from 'playwright-core'
import pg from 'pg'
import { startTemporaryPostgres } from '../../tools/embeddedPostgres'
import { startStandIns } from '../../tools/standIns/start'
import type { RunningStandIns } from '../../tools/standIns/start'
import { LAUNCHER } from '../../tools/town/tenant'
import { installTown, PASSWORDS } from '../support/borgochiaro'
import { launchBrowser } from '../support/browser'
import { addCustomers } from '../support/customers'
import { startTestHost } from '../support/host'
import type { TestHost } from '../support/host'
import { startRelay } from '../support/relay'
import type { Relay } from '../support/relay'
import { WholeOutbox } from '../storm/storm'
import type { Plan } from './customer'

const PHONE = { viewport: { width: 390, height: 780 }, hasTouch: true, isMobile: true, locale: 'it-IT' }
const CARDS = ['4242424242424242', '5555555555554444', '4000002760003184']
const COUPONS: ReadonlyMap<string, string> = new Map([
  ['Da Gino', 'VENERDI'],
  ['Osteria del Pozzo', 'BENVENUTO'],
  ['Fioreria Conti', 'FIORI10'],
])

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
  const server = await startTestHost({
    app: 'server/classes',
    workers: 4,
    database: { url: postgres.url, drop: () => postgres.stop() },
    install: installTown,
    environment: { ...standIns.environment, LAUNCHER_ID: LAUNCHER },
    first: standIns.answer,
  })
  const relay = await startRelay(() => server.host.port)
  const sql = new pg.Client(postgres.url)
  await sql.connect()
  const browser: Browser = await launchBrowser()
  return {
    sql,
    server,
    relay,
    outbox,
    standIns,
    async openPhone() {
      const page = await (await browser.newContext(PHONE)).newPage()
      page.setDefaultTimeout(5000)
      // Functions that are sent to the page call it.
      await page.addInitScript('globalThis.__name = (named) => named')
      await page.goto(`http://localhost:${relay.port}/`, { waitUntil: 'commit', timeout: 60_000 })
      return page
    },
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

/** Each has a login of his own. */
export async function planSuppers(sql: pg.Client, count: number, random: () => number): Promise<Plan[]> {
  const choice = <T>(from: readonly T[]): T => from[Math.floor(random() * from.length)]!
  const { rows } = await sql.query<{ shop: string; category: string; name: string; delivers: boolean }>(
    `select n."Nome" shop, ct."Descrizione" category, pt."Nome" "name",
            not exists (select from "ZonaConsegna" z where z."IDNegozio" = n."Codice") delivers
       from "Negozio" n join "Prodotto" p on p."IDNegozio" = n."Codice"
       join "CategorieProdottoLingue" ct on ct."IDCategoriaProdotto" = p."IDCategoriaProdotto" and ct."IDLingua" = 'ITA'
       join "ProdottoLingua" pt on pt."IDProdotto" = p."Codice" and pt."IDLingua" = 'ITA'
      where n."Attivo" and p."Attivo" and not p."Whatsapp" and not p."Assemblato" and p."Tipo" is null and p."Prezzo" > 2
        and pt."FilePdf" is null and not exists (select from "ChiusuraNegozio" c where c."IDNegozio" = n."Codice")
        and (select count(distinct "Giorno") from "OrarioConsegnaNegozio" o where o."IDNegozio" = n."Codice") = 7
      order by 1, 2, 3`,
  )
  const shops = [...new Set(rows.map(({ shop }) => shop))]
  const names = await addCustomers(sql, count)
  return names.map((username) => {
    const shop = choice(random() < 0.3 ? shops.filter((name) => COUPONS.has(name)) : shops)
    const sold = rows.filter((row) => row.shop === shop)
    const first = choice(sold)
    const second = choice(sold.filter(({ category }) => category === first.category))
    return {
      username,
      password: PASSWORDS.ada,
      shop,
      products: first === second || random() < 0.4 ? [first] : [first, second],
      delivery: first.delivers && random() < 0.7 ? 'Domicilio' : 'take away',
      card: random() < 0.5 ? choice(CARDS) : undefined,
      coupon: random() < 0.7 ? COUPONS.get(shop) : undefined,
    }
  })
}
