// Judges the result of a storm, by the rows in the database and by the requests that the outside services got.

import type pg from 'pg'
import { sameKey } from '../../common/ids'
import { openStripe } from '../../runtime/connectors/stripe/stripe'
import { everyEntry } from '../../runtime/connectors/stripe/stripeUtils'
import type { KeptMessage } from '../../tools/outbox/messages'
import { CARD_KEYS } from '../../tools/standIns/accounts'
import type { StandIn } from '../../tools/standIns/standIn'
import { testCloud } from '../support/services'

/** An order, as the answer to its customer described it. */
export interface Placed {
  readonly Codice: string
  readonly Numero: string
  readonly Totale: number
  readonly isCarta: boolean
  /** Lines of the cart; one where nothing else is said. */
  readonly righe?: number
}

export interface Verdict {
  /** Everything that is wrong. Empty when all is well. */
  readonly faults: readonly string[]
  /** A summary of what was checked. */
  readonly notes: string
}

export interface Evidence {
  sql: pg.Client
  cards: StandIn
  couriers?: StandIn
  messages: readonly KeptMessage[]
  /** The times when processes were killed. */
  kills: readonly Date[]
  placed: readonly Placed[]
}

/** When a host is killed, the processes that run the application for it go on for so many milliseconds. */
const LAST_WORK = 3000

interface Stored {
  Codice: string
  Numero: string
  Totale: number
  paid: boolean
  shop: string
  customer: string
  lines: number
}

/**
 * Collects faults instead of throwing at the first one, and changes nothing, so a caller can ask
 * again until the list is empty.
 */
export async function judge({ sql, cards, couriers, messages, kills, placed }: Evidence): Promise<Verdict> {
  // The casts matter: the driver returns numeric and bigint values as strings, and the comparisons
  // below are strict. An order without its shop or user drops out of the joins, and then the
  // number of rows differs.
  const { rows: stored } = await sql.query<Stored>(
    `select o."Codice", o."Numero", o."Totale"::float, o."EsitoPagBool" paid, n."Email" shop, u."Email" customer,
            (select count(*)::int from "OrdineDettaglio" d where d."IDOrdine" = o."Codice") lines
       from "Ordine" o join "OrdineNegozio" p on p."IDOrdine" = o."Codice" join "Negozio" n on n."Codice" = p."IDNegozio"
       join "Utente" u on u."Codice" = o."IDUtente" order by o."Numero"`,
  )
  const { rows: carts } = await sql.query('select from "Carrello"')
  const payments = await allPayments(cards)
  const faults: string[] = []
  const expectThat = (isSo: boolean, fault: string): void => {
    if (!isSo) faults.push(fault)
  }

  expectThat(stored.length === placed.length, `${placed.length} orders answered, ${stored.length} stored`)
  expectThat(carts.length === 0, `${carts.length} lines left in carts`)
  // From the third character on, the numbers have to run 1, 2, 3 without a gap. The row at index 2
  // must therefore hold number 3.
  stored.forEach(({ Numero }, i) =>
    expectThat(Number(Numero.slice(2)) === i + 1, `number ${Numero} in place ${i + 1}`),
  )
  for (const { Codice, Numero, Totale, isCarta, righe = 1 } of placed) {
    const found = stored.filter((ordine) => sameKey(ordine.Codice, Codice))
    const isAsAnswered = found.length === 1 && found[0]!.Numero === Numero && found[0]!.Totale === Totale
    // `found[0]` is read only when exactly one row was found. The next check has no such guard and
    // needs the `?.`.
    expectThat(isAsAnswered && found[0]!.lines === righe, `order ${Numero} isn't stored as it was answered`)
    expectThat(found[0]?.paid === true, `order ${Numero} isn't paid`)
    // Amounts are joined, not added, so a double charge shows: two payments of 1250 give
    // "1250,1250", which isn't "1250".
    const taken = payments
      .filter(({ metadata, status }) => sameKey(metadata.ordine, Codice) && status === 'succeeded')
      .map(({ amount_received }) => amount_received)
      .join()
    // Rounding is needed because 19.99 * 100 is 1998.9999999999998. An order in cash owes the
    // empty text, so any payment taken for it is a fault.
    const due = isCarta ? String(Math.round(Totale * 100)) : ''
    expectThat(taken === due, `order ${Numero} owes "${due}" cents, and "${taken}" were taken`)
  }
  const reserved = payments.filter(({ status }) => status === 'requires_capture')
  expectThat(reserved.length === 0, `${reserved.length} payments still reserved`)

  // Without couriers the list is empty and the check passes.
  const tasks = (couriers?.requests ?? []).map(
    ({ body }) => (JSON.parse(String(body)) as { order_id: string }).order_id,
  )
  expectThat(new Set(tasks).size === tasks.length, 'two couriers were ordered for one order')

  let repeated = 0
  for (const { Numero, shop, customer } of stored)
    for (const address of [shop, customer]) {
      // The space after the number keeps an order from matching a longer number that begins with
      // the same digits.
      const times = messages
        .filter((message) => message.kind === 'mail' && message.subject.includes(`#${Numero} `))
        .filter(({ to }) => to.some((recipient) => recipient.address === address))
        .map(({ time }) => time)
      expectThat(times.length > 0, `${address} has not heard of order ${Numero}`)
      repeated += Math.max(0, times.length - 1)
      // Thanks to `slice(1)`, `times[i]` is the mail before `time`. A repeat is excused when a
      // kill lies between `LAST_WORK` before that earlier mail and the repeat itself. With mails
      // at 10 s and 40 s, a kill at 8 s excuses the second, and one at 6 s doesn't. A single mail
      // leaves nothing to excuse.
      const isExcused = times
        .slice(1)
        .every((time, i) => kills.some((at) => +at >= +times[i]! - LAST_WORK && at <= time))
      // Keeps minutes, seconds and milliseconds: 10:23:45.678 becomes "23:45.678".
      const clock = (time: Date): string => time.toISOString().slice(14, -1)
      // With no mail, `times[0]` is undefined and each comparison is false, so `before` stays
      // undefined.
      const before = kills.findLast((at) => at <= times[0]!)
      expectThat(
        isExcused,
        `${address} has heard of order ${Numero} at ${times.map(clock).join(' and ')}; the last kill before was at ${before && clock(before)}`,
      )
    }
  const canceled = payments.filter(({ status }) => status === 'canceled').length
  const notes = `${stored.length} orders, ${payments.length - canceled} payments taken and ${canceled} given up, ${kills.length} kills, ${repeated} mails sent again after one`
  return { faults, notes }
}

type Payment = Awaited<ReturnType<ReturnType<typeof openStripe>['getPaymentIntentsList']>>['data'][number]

function allPayments({ origin }: StandIn): Promise<Payment[]> {
  const stripe = openStripe(testCloud({ stripeUrl: origin, stripeKey: CARD_KEYS.secret }))
  // The list comes in pages, and `everyEntry` asks for them through this callback.
  return everyEntry((page) => stripe.getPaymentIntentsList(page))
}
