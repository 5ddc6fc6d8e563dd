// Customers order while everything around them breaks: their connections, whole hosts, their processes, the database and
// the card service.
// Each customer repeats his order until he has an answer.

import { setTimeout as delay } from 'node:timers/promises'
import pg from 'pg'
import { Ordine } from '../../app/data/orders/ordine'
import type { OrderRequest, OrderChoices } from '../../app/data/orders/checkout/orderRequest'
import type { Session } from '../../runtime'
import { Outbox } from '../../tools/outbox/messages'
import type { KeptMessage, Message } from '../../tools/outbox/messages'
import { CARD_KEYS } from '../../tools/standIns/accounts'
import { cardService } from '../../tools/standIns/cards/service'
import { startMessageServices } from '../../tools/standIns/messages'
import type { Failure, StandIn } from '../../tools/standIns/standIn'
import { installTown } from '../support/borgochiaro'
import { choose, newLine, request } from '../support/customers'
import type { TestDatabase } from '../support/postgres'
import { randomNumbers } from '../support/randomNumbers'
import { startRelay } from '../support/relay'
import type { Relay } from '../support/relay'
import { addPayers } from './customers'
import type { Customer } from './customers'
import { startHosts } from './hosts'
import type { Hosts } from './hosts'
import { judge } from './judge'
import type { Placed, Verdict } from './judge'
import { openPhone, untilAnswered } from './phone'

export interface StormOptions {
  seed: number
  phones: number
  /** Half of the orders are paid by card. */
  ordersOfEach: number
  /** An empty database that nobody else uses. */
  database: TestDatabase
  hosts?: number
  /** The processes that run the application for each host. */
  workers?: number
  /** The database's server is ours alone, and crashes, too. */
  strikesDatabase?: boolean
}

/** The stand-in's clock is late, so the sweep sees every reservation of money as an old one. */
const LATE = 2 * 3_600_000
const KINDS: readonly Failure[] = ['slow', 'silent', 'cutBefore', 'cutAfter', 'error', 'page']
const CALLS = [/payment_intents$/, /confirm$/, /capture$/, /cancel$/, /payment_intents/]
/** The longest pause between two failures, in milliseconds. */
const CALM = 800
const ROUNDS = 6
const ROUND_TIME = 60_000

export async function runStorm({
  seed,
  phones: count,
  ordersOfEach,
  database,
  hosts = 2,
  workers = 2,
  strikesDatabase = false,
}: StormOptions): Promise<Verdict> {
  const outbox = new WholeOutbox()
  const messages = await startMessageServices(outbox)
  const cards = await cardService({ accounts: ['demo'], clock: () => Date.now() - LATE }).start()
  await installTown(database.url)
  const relay = await startRelay(() => server.port())
  const server = await startHosts({
    count: hosts,
    workers,
    databaseUrl: database.url,
    environment: { ...messages.environment, STRIPE_URL: cards.origin, STRIPE_KEY: CARD_KEYS.secret },
  })
  let sql = await connect(database.url)
  const phones: Session[] = []
  try {
    const customers = await addPayers(sql, count, cards.origin)
    const shops = await findShops(sql)
    const address = `http://127.0.0.1:${relay.port}`
    phones.push(...(await Promise.all(customers.map(({ username }) => openPhone(address, username)))))

    const storm = new AbortController()
    const kills: Date[] = []
    const placed: Placed[] = []
    const random = randomNumbers(seed)
    const crash = strikesDatabase ? () => crashDatabase(database.url, kills) : undefined
    const blowing = blow({ random, relay, server, cards, crash, kills, placed, signal: storm.signal })
    await Promise.all(
      phones.map((phone, i) =>
        orderAll(phone, customers[i]!, { shops, count: ordersOfEach, first: i, placed }),
      ),
    )
    storm.abort()
    await blowing
    cards.work()
    await sql.end().catch(() => undefined)
    sql = await connect(database.url)

    const couriers = messages.services.dispatch!
    const see = (): Promise<Verdict> => judge({ sql, cards, couriers, messages: outbox.all, kills, placed })
    let verdict = await see()
    for (let round = 0; round < ROUNDS && verdict.faults.length > 0; round++) {
      await sweep(sql, server, kills)
      const latest = performance.now() + ROUND_TIME
      do {
        await delay(500)
        verdict = await see()
      } while (verdict.faults.length > 0 && performance.now() < latest)
    }
    return verdict
  } finally {
    for (const phone of phones) phone.sync!.enabled = false
    await sql.end()
    await server.stop()
    await database.drop()
    await relay.close()
    await Promise.all([cards, ...Object.values(messages.services)].map((service) => service.stop()))
  }
}

/** Waits for a server that starts again. */
async function connect(url: string): Promise<pg.Client> {
  for (;;) {
    const sql = new pg.Client(url)
    sql.on('error', () => undefined)
    try {
      await sql.connect()
      return sql
    } catch {
      await delay(100)
    }
  }
}

/** The server ends all its processes when one of them is lost, and starts again. */
async function crashDatabase(url: string, kills: Date[]): Promise<void> {
  const sql = await connect(url)
  const { rows } = await sql.query<{ pid: number }>('select pg_backend_pid() pid')
  kill(rows[0]!.pid, kills)
}

/** Keeps all messages. The outbox of a running app drops old ones. */
export class WholeOutbox extends Outbox {
  readonly all: KeptMessage[] = []

  override add(message: Message): void {
    super.add(message)
    this.all.push(this.messages[0]!)
  }
}

interface Shop {
  IDNegozio: string
  IDProdotto: string
  Quantita: number
  /** The choices for an order that is paid by card, and for one that is paid in cash. */
  scelte: Record<'carta' | 'contanti', OrderChoices>
}

/**
 * Shops that deliver to the main square. Each has a product without options, in the quantity that reaches the minimum
 * order.
 */
async function findShops(sql: pg.Client): Promise<Shop[]> {
  const { rows } = await sql.query<Omit<Shop, 'scelte'>>(
    `select distinct on (n."Codice") n."Codice" "IDNegozio", p."Codice" "IDProdotto",
            ceil(greatest(n."OrdineMinimo", 1) / p."Prezzo")::int "Quantita"
       from "Negozio" n join "Prodotto" p on p."IDNegozio" = n."Codice"
       join "CategoriaProdotto" c on c."Codice" = p."IDCategoriaProdotto" and c."Attivo"
       join "NegozioTipoConsegna" t on t."IDNegozio" = n."Codice" and t."TipoConsegna" = 1
      where n."Attivo" and p."Attivo" and not p."Whatsapp" and not p."Assemblato" and p."Tipo" is null and p."Prezzo" > 1
        and exists (select from "OrarioConsegnaNegozio" o where o."IDNegozio" = n."Codice")
        and not exists (select from "ZonaConsegna" z where z."IDNegozio" = n."Codice")
        and not exists (select from "ChiusuraNegozio" c where c."IDNegozio" = n."Codice")
      order by n."Codice", p."Prezzo"`,
  )
  const shops: Shop[] = []
  for (const row of rows) {
    const contanti = await choose(sql, row.IDNegozio)
    const carta = await choose(sql, row.IDNegozio, { carta: true })
    shops.push({ ...row, scelte: { carta, contanti } })
  }
  return shops
}

interface Plan {
  shops: readonly Shop[]
  count: number
  first: number
  placed: Placed[]
}

async function orderAll(
  phone: Session,
  { carta }: Customer,
  { shops, count, first, placed }: Plan,
): Promise<void> {
  for (let i = 0; i < count; i++) {
    const isCarta = (first + i) % 2 === 0
    const { IDProdotto, Quantita, scelte } = shops[(first + i) % shops.length]!
    // The answer to an earlier try may have got lost. Then the line is there already.
    const riga = newLine(phone, IDProdotto, { Quantita })
    await untilAnswered(async () => {
      if (!(await riga.save())) throw new Error(riga.getDocErrors())
    })
    const sent = await untilAnswered(() =>
      isCarta ? request(phone, scelte.carta, { carta }) : request(phone, scelte.contanti),
    )
    const Numero = await send(phone, sent)
    placed.push({ Codice: sent.Codice, Numero, Totale: sent.Totale, isCarta })
  }
}

/** When the card service has failed, the customer tries again. */
async function send(phone: Session, sent: OrderRequest): Promise<string> {
  for (;;) {
    const { EsitoBool, Testo, Numero } = await untilAnswered(() => Ordine.inviaOrdine(phone, sent))
    if (EsitoBool) return Numero!
    if (!Testo.includes('non risponde')) throw new Error(`An order was refused: ${Testo}`)
  }
}

interface Blows {
  random: () => number
  relay: Relay
  server: Hosts
  cards: StandIn
  crash: (() => Promise<void>) | undefined
  kills: Date[]
  placed: readonly Placed[]
  signal: AbortSignal
}

/** Breaks something, at most once for each order. On a slow machine the server would otherwise never recover. */
async function blow({ random, relay, server, cards, crash, kills, placed, signal }: Blows): Promise<void> {
  const choice = <T>(from: readonly T[]): T => from[Math.floor(random() * from.length)]!
  let seen = -1
  while (!signal.aborted) {
    await delay(random() * CALM)
    if (placed.length === seen) continue
    seen = placed.length
    const kind = random()
    if (kind < 0.1) {
      kill(choice(await server.processes()), kills)
    } else if (kind < 0.15 && crash) {
      await crash()
    } else if (kind < 0.4) relay.cut(() => random() < 0.3)
    else cards.fail(choice(KINDS), { path: choice(CALLS), times: Math.ceil(random() * 3) })
  }
}

function kill(process_: number | undefined, kills: Date[]): void {
  kills.push(new Date())
  try {
    if (process_) process.kill(process_, 'SIGKILL')
  } catch {
    // The process has already ended.
  }
}

/**
 * The sweep starts when a process takes it over, and skips orders from the last two minutes. So this makes the orders
 * older and kills a process.
 */
async function sweep(sql: pg.Client, server: Hosts, kills: Date[]): Promise<void> {
  await sql.query(`update "Ordine" set "DataOrdine" = "DataOrdine" - interval '3 minutes'`)
  for (const process_ of await server.processes()) kill(process_, kills)
}
