// Customers place orders. The yardstick writes the same rows by the same rules in plain SQL.

import { randomUUID } from 'node:crypto'
import { setTimeout as delay } from 'node:timers/promises'
import pg from 'pg'
import { Ordine } from '../app/data/orders/ordine'
import type { Session } from '../runtime'
import { openPhone } from '../test/storm/phone'
import { installTown } from '../test/support/borgochiaro'
import { addCustomers, choose } from '../test/support/customers'
import { addTowns } from '../test/support/moreTowns'
import { startTestHost } from '../test/support/host'
import { Outbox } from '../tools/outbox/messages'
import { startMessageServices } from '../tools/standIns/messages'
import { LAUNCHER } from '../app/served/town/tenant'
import { median } from './benchmark'
import type { Benchmark, Measurement } from './benchmark'
import { placeBareOrder } from './orders.bare'
import type { BareCustomer } from './orders.bare'
import { withPostgres } from './postgres'

/**
 * Compares placing orders through the app's server with placing them through `placeBareOrder`.
 * `inTowns` starts a database, message services and the server, prepares one buyer per phone and
 * hands them to a compare function with both ways of ordering. `compareRates` lets all buyers
 * order at once and compares orders per second, while `compareTimes` uses one buyer and compares
 * durations. Both ways fill the cart first, so that cost is in both results. `settle` keeps the
 * server's later work out of the yardstick's time.
 */
const PHONES = 50
const TOWNS = 8
const ROUNDS = 5
const ROUND_TIME = 3000
const ORDERS_ALONE = 40
const COUPON = 'VENERDI'
const PIECES = 5
/** Database connections of the server and of the yardstick. */
const CONNECTIONS = 45

export const benchmarks: Benchmark[] = [
  {
    name: `orders of ${PHONES} phones in ${TOWNS} towns`,
    target: 7,
    // The yardstick locks its numbering by `IDApp`, so buyers who share an app wait for each other
    // there.
    run: () => inTowns(TOWNS, compareRates),
  },
  { name: `orders of ${PHONES} phones in one town`, target: 4, run: () => inTowns(1, compareRates) },
  { name: 'one order alone', target: 6, run: () => inTowns(1, compareTimes) },
]

interface Buyer extends BareCustomer {
  phone: Session
  /**
   * The total that the server quoted for this cart. It goes along with each order sent through the
   * phone.
   */
  Totale: number
}

/** Two ways to place the same order again and again, with a full cart each time. */
interface Ways {
  ours: (buyer: Buyer) => Promise<unknown>
  bare: (buyer: Buyer) => Promise<unknown>
}

type Compare = (pool: pg.Pool, buyers: readonly Buyer[], ways: Ways) => Promise<Measurement>

function inTowns(towns: number, compare: Compare): Promise<Measurement> {
  return withPostgres(async (url) => {
    // Serves the yardstick as well as the helper queries. With 50 phones and 45 connections, some
    // calls wait for a free one.
    const pool = new pg.Pool({ connectionString: url, max: CONNECTIONS })
    // The server may stop while a connection is still closing.
    pool.on('error', () => undefined)
    const messages = await startMessageServices(new Outbox())
    const server = await startTestHost({
      app: 'app',
      workers: 4,
      database: { url, drop: () => pool.end() },
      // `installTown` alone gives one town, so the number of towns is passed on here.
      install: (databaseUrl) => install(databaseUrl, towns),
      environment: { ...messages.environment, DATABASE_CONNECTIONS: String(CONNECTIONS) },
    })
    // Declared outside the `try` so that `finally` can reach the phones. It stays empty if
    // preparing a buyer fails.
    let buyers: Buyer[] = []
    // No customer may order as often as these do.
    const forgetting = setInterval(() => {
      // Nobody awaits this query, so a failure has to be caught here or it would be an unhandled
      // rejection.
      pool.query('delete from z_limit').catch(() => undefined)
    }, 1000)
    try {
      // Phones are dealt out in turn: with 8 towns, phones 0, 8, 16 and so on go to town 0. Towns
      // 0 and 1 get seven phones, the others six.
      buyers = await Promise.all(
        Array.from({ length: PHONES }, (_, i) => findBuyer(pool, server.origin, i, i % towns)),
      )
      return await compare(pool, buyers, {
        async ours(buyer) {
          const righe = [{ Codice: await fillCart(pool, buyer), Quantita: PIECES }]
          const { scelte, Totale } = buyer
          const sent = { Codice: randomUUID(), scelte, righe, Totale }
          const { EsitoBool, Testo } = await Ordine.inviaOrdine(buyer.phone, sent)
          // A refusal comes back as a result, not as an exception. Without this line refused
          // orders would count as placed.
          if (!EsitoBool) throw new Error(Testo)
        },
        async bare(buyer) {
          await fillCart(pool, buyer)
          await placeBareOrder(pool, buyer)
        },
      })
    } finally {
      clearInterval(forgetting)
      // Otherwise the phones would look for the server for ever.
      for (const { phone } of buyers) phone.sync!.enabled = false
      // The server stops before the message services that its environment points to.
      await server.stop()
      await Promise.all(Object.values(messages.services).map((service) => service.stop()))
    }
  })
}

async function install(databaseUrl: string, towns: number): Promise<void> {
  await installTown(databaseUrl)
  const sql = new pg.Client(databaseUrl)
  await sql.connect()
  await addCustomers(sql, PHONES)
  // Makes the coupon usable throughout the run: no minimum, and valid from nine days ago until
  // nine days from now. It runs before `addTowns` because the subselect may find only one 'Da
  // Gino', and `findBuyer` expects one in every town.
  await sql.query(
    `update "Coupon" set "IDNegozio" = (select "Codice" from "Negozio" where "Nome" = 'Da Gino'), "SpesaMinima" = 0,
            "TipoUtilizzo" = 2, "Tipo" = 1, "Valore" = 1, "ValiditaDal" = now() - interval '9 days',
            "ValiditaAl" = now() + interval '9 days' where "CodeCoupon" = '${COUPON}'`,
  )
  // The first town is there already, so 8 towns add `town1` to `town7`, the names that `findBuyer`
  // uses. One town adds nothing.
  await addTowns(
    sql,
    Array.from({ length: towns - 1 }, (_, i) => ({ tenant: `town${i + 1}`, launcher: `town${i + 1}` })),
  )
  await sql.query('analyze')
  await sql.end()
}

/**
 * Opens the phone and asks the server for the total of a sample cart. That total stays right for
 * later orders because `fillCart` picks the same product and quantity each time.
 */
async function findBuyer(pool: pg.Pool, origin: string, index: number, town: number): Promise<Buyer> {
  const phone = await openPhone(origin, `cliente${index + 1}`, town === 0 ? LAUNCHER : `town${town}`)
  const { Codice, IDApp } = phone.utente!
  const buyer = { phone, IDUtente: Codice!, IDApp: IDApp! }
  const { rows } = await pool.query<{ Codice: string }>(
    `select "Codice" from "Negozio" where "Nome" = 'Da Gino' and "IDApp" = $1`,
    [IDApp],
  )
  const scelte = await choose(pool, rows[0]!.Codice, { CodCoupon: COUPON })
  await fillCart(pool, buyer)
  const { Totale } = await Ordine.calcolaTotali(phone, scelte)
  // The sample line has to go, or the first measured order would find two lines in the cart.
  await pool.query('delete from "Carrello" where "IDUtente" = $1', [Codice])
  return { ...buyer, scelte, Totale }
}

/** Fills the cart and gives the key of its line. */
async function fillCart(pool: pg.Pool, { IDUtente, IDApp }: Omit<BareCustomer, 'scelte'>): Promise<string> {
  // The fixed order with `limit 1` makes the choice repeatable. A price of at least 5 times 5
  // pieces gives a line of at least 25. If no product fits, no row comes back and reading its key
  // throws.
  const { rows } = await pool.query<{ Codice: string }>(
    `insert into "Carrello" ("Codice", "Tipo", "IDNegozio", "IDUtente", "IDProdotto", "Quantita", "Prezzo", "Sconto", "Totale",
                             "NomeProdotto", "Assemblato", "DataCreazione", "IDApp")
       select gen_random_uuid(), 2, n."Codice", $1, p."Codice", $3::int, p."Prezzo", 0, p."Prezzo" * $3::int, 'Pizza', false, now(), $2
         from "Negozio" n join "Prodotto" p on p."IDNegozio" = n."Codice"
        where n."Nome" = 'Da Gino' and n."IDApp" = $2 and not p."Assemblato" and p."Attivo" and p."Prezzo" >= 5
        order by p."Codice" limit 1 returning "Codice"`,
    [IDUtente, IDApp, PIECES],
  )
  return rows[0]!.Codice
}

/**
 * Both ways take turns within a round, so slow drift of the machine touches both. The medians keep
 * one odd round from deciding.
 */
async function compareRates(
  pool: pg.Pool,
  buyers: readonly Buyer[],
  { ours, bare }: Ways,
): Promise<Measurement> {
  const rates = { ours: [] as number[], bare: [] as number[] }
  // Runs six rounds, of which the last five count.
  for (let round = 0; round <= ROUNDS; round++) {
    // The entries are evaluated from left to right: our orders, then the wait for their later
    // work, then the yardstick.
    const [own, yardstick] = [await rate(buyers, ours), (await settle(pool), await rate(buyers, bare))]
    if (round === 0) {
      // This round only warms everybody up. The server would have plans for empty tables until it looks at them again,
      // which it does once a minute.
      await pool.query('analyze')
      continue
    }
    rates.ours.push(own)
    rates.bare.push(yardstick)
  }
  // Rates are better when higher, so the yardstick is on top: 700 against 100 orders a second
  // gives 7.
  const [own, yardstick] = [median(rates.ours), median(rates.bare)]
  return {
    ratio: yardstick / own,
    notes: `${own.toFixed(0)} orders a second, bare ${yardstick.toFixed(0)}`,
  }
}

/** Orders in a second, when each customer sends the next one as soon as he can. */
async function rate(buyers: readonly Buyer[], place: Ways['ours']): Promise<number> {
  const start = performance.now()
  let count = 0
  const orderOn = async (buyer: Buyer): Promise<void> => {
    // No order starts after the three seconds, but those under way are finished and counted.
    for (; performance.now() < start + ROUND_TIME; count++) await place(buyer)
  }
  await Promise.all(buyers.map(orderOn))
  // Divides by the time that really passed, including those last orders: 620 orders in 3.1 seconds
  // are 200 a second.
  return count / ((performance.now() - start) / 1000)
}

/** Removes the work that follows the orders, because the yardstick has none. */
async function settle(pool: pg.Pool): Promise<void> {
  // Waits without a limit until no such order is left. `placeBareOrder` doesn't set `VersioneApp`,
  // so its orders aren't waited for.
  for (;;) {
    const { rowCount } = await pool.query(
      `select from "Ordine" where "VersioneApp" is not null and "EsitoMail" is null limit 1`,
    )
    if (rowCount === 0) return
    await delay(100)
  }
}

/**
 * Takes the first buyer alone; the other phones are open but place no orders.
 */
async function compareTimes(pool: pg.Pool, [buyer]: readonly Buyer[], ways: Ways): Promise<Measurement> {
  const times = { ours: [] as number[], bare: [] as number[] }
  for (let order = 0; order < ORDERS_ALONE; order++)
    for (const way of ['ours', 'bare'] as const) {
      const start = performance.now()
      await ways[way](buyer!)
      times[way].push(performance.now() - start)
      // Comes after the time is noted, so the wait isn't measured, yet the next order starts on a
      // quiet server.
      await settle(pool)
    }
  const [own, yardstick] = [median(times.ours), median(times.bare)]
  // Times are better when lower, so ours is on top here: 30 ms against 5 ms gives 6.
  return { ratio: own / yardstick, notes: `${own.toFixed(1)} ms, bare ${yardstick.toFixed(1)} ms` }
}
