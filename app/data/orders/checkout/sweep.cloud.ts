// The sweep. It finishes orders that a lost process or a silent service has left unfinished. Only one sweep runs at a
// time, on all hosts together.

import { setTimeout as delay } from 'node:timers/promises'
import { plainText } from '../../../../common/texts'
import { fn, join, op, source, tableOf, value } from '../../../../runtime'
import type { QueryObject, QueryToken, Session } from '../../../../runtime'
import { inOwnSession, StripeFailure } from '../../../../runtime/cloud'
import type { Stripe } from '../../../../runtime/cloud'
import { dbVyk } from '../../../tables/dbVyk'
import * as tables from '../../../tables/orderTables'
import { Appl } from '../../tenants/appl'
import { ESITI } from '../notices/answerTexts'
import { answerReservation } from '../notices/reservationAnswer.cloud'
import { Ordine } from '../ordine'
import {
  openCardService,
  cardServiceKey,
  paymentLock,
  isOpenPayment,
  paymentsSince,
} from '../payment/payments.cloud'
import type { Intent } from '../payment/payments.cloud'
import { followUp } from './followUp.cloud'
import { isUnpaid } from '../orderState'

const MINUTE = 60_000
const INTERVAL = 3 * MINUTE
/** Younger orders may still be in progress, so the sweep leaves them alone. */
const SETTLED_AFTER = 2 * MINUTE
/**
 * A customer may take an hour to answer his bank. After that time, nobody should be told of the order as if it were
 * new.
 */
const HOUR = 60 * MINUTE
/** A reservation of money lasts so long. */
const WEEK = 7 * 24 * HOUR
const SIDE_BY_SIDE = 8

/**
 * For each town, the time from which payments may still be open, in the card service's seconds. Earlier ones are
 * finished.
 */
type OpenSince = Map<string, number>

/** Runs for as long as the session lives. */
export async function keepSweeping(session: Session): Promise<void> {
  const openSince: OpenSince = new Map()
  while (session.application.sessionMap.has(session.id)) {
    try {
      await dbVyk(session).exclusively('riordino', () => sweepOrders(session, Date.now(), openSince))
    } catch (error) {
      session.application.log('WARN', `The sweep of orders failed: ${String(error)}`, 'orders')
    }
    await delay(INTERVAL, undefined, { ref: false })
  }
}

export async function sweepOrders(
  session: Session,
  now = Date.now(),
  openSince: OpenSince = new Map(),
): Promise<void> {
  await settleAll(session, await unsettledOrders(session, now), followUp)
  await settleAll(session, await unsentAnswers(session, now), answerReservation)
  const towns = await Appl.loadCollection(session, {})
  await settleAll(
    session,
    Array.from(towns, ({ Codice }) => Codice ?? ''),
    (own, Codice) => releaseTownsMoney(own, Codice, now, openSince),
  )
}

/**
 * Does the work for each key. When one fails, the others go on. When its services don't answer, only a few wait for it.
 */
async function settleAll(
  session: Session,
  codici: readonly string[],
  settle: (own: Session, Codice: string) => Promise<void>,
): Promise<void> {
  const { application } = session
  const waiting = codici.values()
  const settleNext = async (): Promise<void> => {
    for (const Codice of waiting) {
      // When the server stops, this piece of work is finished, and the next server does the rest.
      if (!application.sessionMap.has(session.id)) return
      try {
        await inOwnSession(application, (own) => settle(own, Codice))
      } catch (error) {
        application.log('WARN', `The sweep can't settle ${Codice}: ${String(error)}`, 'orders')
      }
    }
  }
  await Promise.all(Array.from({ length: SIDE_BY_SIDE }, settleNext))
}

/** Orders whose money hasn't been taken yet, and young orders whose customer or shop hasn't been told. */
function unsettledOrders(session: Session, now: number): Promise<string[]> {
  const ordine = source(tables.Ordine, 'O')
  const parte = source(tables.OrdineNegozio, 'P')
  const isUnpaid = op(
    'and',
    op('=', fn('coalesce', ordine.EsitoPagBool, value(true)), value(false)),
    op('is null', ordine.EsitoPagTesto),
  )
  const isUntold = op(
    'and',
    op('or', isDue(ordine.EsitoMail), isDue(parte.EsitoMail)),
    op('>', ordine.DataOrdine, before(now, HOUR)),
  )
  return keysIn(session, {
    select: [ordine.Codice],
    from: [tableOf(ordine), join(parte, parte.IDOrdine, ordine.Codice)],
    where: [
      op('>', ordine.DataOrdine, before(now, WEEK)),
      op('<', ordine.DataOrdine, before(now, SETTLED_AFTER)),
      op('or', isUnpaid, isUntold),
    ],
  })
}

/** Answers to reservations of the last hour that haven't been sent to the customer. */
function unsentAnswers(session: Session, now: number): Promise<string[]> {
  const parte = source(tables.OrdineNegozio, 'P')
  const entry = source(tables.StoricoStatoOrdine, 'S')
  return keysIn(session, {
    select: [parte.Codice],
    from: [tableOf(parte), join(entry, entry.IDOrdineNegozio, parte.Codice)],
    where: [
      op('in', parte.Stato, value([...ESITI.keys()])),
      op('=', entry.Stato, parte.Stato),
      isDue(parte.EsitoEmailPrenotazione),
      op('>', entry.DataOra, before(now, HOUR)),
      op('<', entry.DataOra, before(now, SETTLED_AFTER)),
    ],
  })
}

function before(now: number, age: number): QueryToken {
  return value(new Date(now - age))
}

/** Whether a mail with this outcome still has to be sent. */
function isDue(outcome: QueryToken): QueryToken {
  return op('=', fn('coalesce', outcome, value('')), value(''))
}

/** The keys in the result, without repetitions. */
async function keysIn(
  session: Session,
  query: QueryObject & { readonly select: (QueryToken & { readonly expr: 'Codice' })[] },
): Promise<string[]> {
  const rows = await dbVyk(session).rows(query)
  return [...new Set(rows.map(({ Codice }) => plainText(Codice)))]
}

/** Releases reserved money that no order needs. */
async function releaseTownsMoney(
  session: Session,
  town: string,
  now: number,
  openSince: OpenSince,
): Promise<void> {
  const { application } = session
  const app = await Appl.loadByKey(session, { Codice: town })
  if (!cardServiceKey(application, app)) return
  const stripe = openCardService(session, app)
  const payments = await paymentsSince(stripe, openSince.get(town))
  let oldest = payments[0]?.created
  for (const payment of payments) {
    if (!payment.metadata.ordine || !isOpenPayment(payment)) continue
    try {
      if (await releaseMoney(session, stripe, payment, now)) continue
    } catch (error) {
      // When the service refuses something for one payment, the others still go on.
      if (!(error instanceof StripeFailure) || error.type === 'no_answer') throw error
    }
    oldest = payment.created
  }
  if (oldest !== undefined) openSince.set(town, oldest)
}

/** False while an order may still need the money. */
async function releaseMoney(
  session: Session,
  stripe: Stripe,
  { id, created, metadata }: Intent,
  now: number,
): Promise<boolean> {
  const isLeft = async (): Promise<boolean> => {
    const ordine = await Ordine.loadByKey(session, { Codice: metadata.ordine })
    return ordine ? !isUnpaid(ordine) : created * 1000 < now - HOUR
  }
  if (!(await isLeft())) return false
  // The customer may be sending the order at this moment, so his payments are locked.
  return dbVyk(session).exclusively(paymentLock(metadata.utente), async (isHeld) => {
    if (!(await isLeft())) return false
    // Somebody may have taken the money, which the order only shows later. So the service is asked.
    const isOpen = isOpenPayment(await stripe.getPaymentIntent(id))
    // Without the lock an order may just be counting on this money.
    if (!isHeld()) return false
    if (isOpen) await stripe.cancelPaymentIntent(id)
    return true
  })
}
