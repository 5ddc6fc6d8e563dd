// What customers and merchants do costs the same whether their town is alone in the database, or one of very many.
// TOWNS and ORDERS (of each town) make the country larger: a thousand towns take some minutes.

import { randomUUID } from 'node:crypto'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import pg from 'pg'
import { Utente } from '../app/data/accounts/utente'
import type { VProdotto } from '../app/data/catalogue/vProdotto'
import { Ordine } from '../app/data/orders/ordine'
import { PuntoOrdine } from '../app/data/orders/puntoOrdine'
import { VCoupon } from '../app/data/promotions/coupon'
import { Negozio } from '../app/data/shops/negozio'
import { Appl } from '../app/data/tenants/appl'
import { vlRuolo } from '../app/valueLists/app'
import type { Session } from '../runtime'
import { openPhone } from '../test/storm/phone'
import { PASSWORDS } from '../test/support/borgochiaro'
import { addLine, choose, request } from '../test/support/customers'
import { startTestHost } from '../test/support/host'
import { startStandIns } from '../tools/standIns/start'
import type { RunningStandIns } from '../tools/standIns/start'
import { CUSTOMER, MERCHANT } from '../app/served/town/people'
import { LAUNCHER, TENANT } from '../app/served/town/tenant'
import { median } from './benchmark'
import type { Benchmark, Measurement } from './benchmark'
import { fillCountry } from './country'
import { withPostgres } from './postgres'

const { TOWNS = 50, ORDERS = 1000 } = process.env
const ROUNDS = 30
/** Milliseconds in which a new host has looked after the orders of all towns. */
const SETTLED = 15_000
const LANGUAGE = 'ITA'

export const benchmarks: Benchmark[] = [
  { name: `a town among ${TOWNS}, its slowest step by that of a town alone`, target: 1.5, run: compareTowns },
]

function compareTowns(): Promise<Measurement> {
  return withPostgres(async (url) => {
    const addresses = await Promise.all(
      [1, Number(TOWNS)].map(async (towns) => {
        const address = url.replace(/postgres$/, `towns${towns}`)
        const sql = new pg.Client(url)
        await sql.connect()
        await sql.query(`create database towns${towns}`)
        await sql.end()
        await fillCountry(address, { towns, orders: Number(ORDERS) })
        return address
      }),
    )
    return comparePrices(addresses[0]!, addresses[1]!)
  })
}

/** A town with the phones of its people. */
interface Town {
  readonly sql: pg.Client
  readonly origin: string
  readonly customer: Session
  readonly merchant: Session
  readonly shop: Negozio
  readonly product: VProdotto
}

/** Hardly anybody searches for what others have just searched for. */
const FOODS = [
  'pane',
  'pizza',
  'vino',
  'torta',
  'riso',
  'pesce',
  'birra',
  'uova',
  'pollo',
  'miele',
  'gelato',
  'olio',
  'sale',
]

const STEPS: Readonly<Record<string, (town: Town, round: number) => Promise<unknown>>> = {
  'first page': ({ origin }) => fetch(origin).then((response) => response.text()),
  'kinds of shops': ({ customer }) => Appl.getCollCatNeg(customer, TENANT, LANGUAGE),
  'all shops': ({ customer }) => Appl.elencoNegozi(customer, { maxResults: 30 }),
  'search with finds': ({ customer }, round) =>
    Appl.elencoNegozi(customer, { testo: FOODS[round % FOODS.length]!, maxResults: 30 }),
  'search without': ({ customer }, round) =>
    Appl.elencoNegozi(customer, { testo: `nothing ${round}`, maxResults: 30 }),
  'a shop': ({ customer, shop }) =>
    Promise.all([
      Negozio.stato(customer, shop.Codice!),
      Appl.getCollCatProd(customer, shop.Codice!, LANGUAGE, true, false),
    ]),
  'its products': ({ customer, product }) =>
    Appl.getCollProdotti(customer, product.IDCategoriaProdotto!, LANGUAGE, 30, 0, null, true, false),
  order: async ({ sql, customer, shop, product }) => {
    await addLine(customer, product.Codice!, { Quantita: 4 })
    const order = await request(customer, await choose(sql, shop.Codice!))
    const { EsitoBool, Testo } = await Ordine.inviaOrdine(customer, { ...order, Codice: randomUUID() })
    if (!EsitoBool) throw new Error(Testo)
  },
  'own orders': async ({ customer }) => {
    const [first] = await Ordine.getOrdiniWhere(customer, null, '', 30, 0, false)
    await Ordine.apri(customer, first!.Codice!)
  },
  'coupons and points': ({ customer }) =>
    Promise.all([
      VCoupon.getMyCoupon(customer),
      Utente.getSaldoPunti(customer),
      PuntoOrdine.loadCollection(
        customer,
        { IDUtente: customer.utente!.Codice },
        { orderBy: 'DataOrdine desc' },
      ),
    ]),
  'sign-in': ({ customer }) => Utente.accedi(customer, CUSTOMER, PASSWORDS.ada, vlRuolo.Cliente),
  "merchant's open orders": ({ merchant }) => Ordine.getOrdiniAperti(merchant, 100),
  "merchant's last orders": ({ merchant }) => Ordine.getOrdiniWhere(merchant, null, '', 30, 0, false),
}

export async function comparePrices(alone: string, among: string): Promise<Measurement> {
  const folder = await mkdtemp(join(tmpdir(), 'growth-'))
  const standIns = await startStandIns(folder)
  const towns = [await openTown(alone, standIns), await openTown(among, standIns)]
  try {
    await pause(SETTLED)
    const ratios: number[] = []
    const notes: string[] = []
    for (const [name, step] of Object.entries(STEPS)) {
      const times: number[][] = [[], []]
      for (let round = 0; round < ROUNDS; round++)
        for (const [i, { town }] of towns.entries()) {
          const start = performance.now()
          await step(town, round)
          times[i]!.push(performance.now() - start)
        }
      const [own, other] = times.map(median)
      ratios.push(other! / own!)
      notes.push(`${name} ${own!.toFixed(0)} and ${other!.toFixed(0)} ms`)
    }
    return { ratio: Math.max(...ratios), notes: notes.join('; ') }
  } finally {
    for (const { close } of towns) await close()
    await standIns.stop()
    await rm(folder, { recursive: true })
  }
}

async function openTown(
  url: string,
  { environment }: RunningStandIns,
): Promise<{ town: Town; close: () => Promise<void> }> {
  const server = await startTestHost({
    app: 'app',
    workers: 1,
    environment: { ...environment, LAUNCHER_ID: LAUNCHER },
    database: { url, drop: () => Promise.resolve() },
  })
  const { origin } = server
  const sql = new pg.Client(url)
  await sql.connect()
  const [customer, merchant] = [await openPhone(origin, CUSTOMER), await openPhone(origin, MERCHANT)]
  const [shop] = await Negozio.loadCollection(customer, { Nome: 'Da Gino', IDApp: TENANT })
  const categories = await Appl.getCollCatProd(customer, shop!.Codice!, LANGUAGE, true, false)
  let product: VProdotto | undefined
  for (const { Codice } of categories)
    for (const found of await Appl.getCollProdotti(customer, Codice!, LANGUAGE, 30, 0, null, true, false))
      if (!found.Assemblato && found.Prezzo! >= 5) product = found
  return {
    town: { sql, origin, customer, merchant, shop: shop!, product: product! },
    async close() {
      for (const phone of [customer, merchant]) phone.sync!.enabled = false
      await sql.end()
      await server.stop()
    },
  }
}
