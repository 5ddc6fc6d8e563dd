// The sweep: settles what lost processes and silent services have left behind orders. One runs at a time, over all hosts.

import { setTimeout as delay } from 'node:timers/promises'
import { plainText } from '../../../../common/texts'
import { fn, join, op, source, tableOf, value } from '../../../runtime'
import type { QueryObject, QueryToken, Session } from '../../../runtime'
import { inOwnSession } from '../../../session/serverSessions'
import { dbVyk } from '../../DBVyk/dbVyk'
import * as tables from '../../DBVyk/orderTables'
import { Appl } from '../tenants/appl'
import { ESITI } from './avvisi/esiti'
import { rispondi } from './avvisi/risposta.cloud'
import { Ordine } from './ordine'
import { apriCarte, chiaveCarte, pagamentiRecenti } from './pagamento.cloud'
import { seguiOrdine } from './seguiti.cloud'
import { isDaIncassare } from './statoOrdine'

const MINUTE = 60_000
const INTERVAL = 3 * MINUTE
/** Younger orders are still being told about. */
const SETTLED_AFTER = 2 * MINUTE
/** A customer may take as long to prove to his bank who he is, and later nobody should hear of an old order as new. */
const HOUR = 60 * MINUTE
/** As long as a reservation holds. */
const WEEK = 7 * 24 * HOUR
const SIDE_BY_SIDE = 8

/** As long as the session lives. */
export async function riordinaSempre(session: Session): Promise<void> {
  while (session.application.sessionMap.has(session.id)) {
    try {
      await dbVyk(session).exclusively('riordino', () => riordina(session))
    } catch (error) {
      session.application.log('WARN', `The sweep of orders failed: ${String(error)}`, 'orders')
    }
    await delay(INTERVAL, undefined, { ref: false })
  }
}

export async function riordina(session: Session, now = Date.now()): Promise<void> {
  await riprendi(session, await ordiniDaSeguire(session, now), seguiOrdine)
  await riprendi(session, await risposteDaDare(session, now), rispondi)
  const towns = await Appl.loadCollection(session, {})
  await riprendi(
    session,
    Array.from(towns, ({ Codice }) => Codice ?? ''),
    (own, Codice) => liberaImporti(own, Codice, now),
  )
}

/** One that fails keeps no other waiting, and one whose services are silent only a few. */
async function riprendi(
  session: Session,
  codici: readonly string[],
  seguito: (own: Session, Codice: string) => Promise<void>,
): Promise<void> {
  const { application } = session
  const waiting = codici.values()
  const settleNext = async (): Promise<void> => {
    for (const Codice of waiting)
      try {
        await inOwnSession(application, (own) => seguito(own, Codice))
      } catch (error) {
        application.log('WARN', `The sweep can't settle ${Codice}: ${String(error)}`, 'orders')
      }
  }
  await Promise.all(Array.from({ length: SIDE_BY_SIDE }, settleNext))
}

/** Those whose money isn't taken yet, and young ones of which customer or shop hasn't heard. */
function ordiniDaSeguire(session: Session, now: number): Promise<string[]> {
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

/** Answers to reservations of the last hour that the customer has not been written. */
function risposteDaDare(session: Session, now: number): Promise<string[]> {
  const parte = source(tables.OrdineNegozio, 'P')
  const voce = source(tables.StoricoStatoOrdine, 'S')
  return keysIn(session, {
    select: [parte.Codice],
    from: [tableOf(parte), join(voce, voce.IDOrdineNegozio, parte.Codice)],
    where: [
      op('in', parte.Stato, value([...ESITI.keys()])),
      op('=', voce.Stato, parte.Stato),
      isDue(parte.EsitoEmailPrenotazione),
      op('>', voce.DataOra, before(now, HOUR)),
      op('<', voce.DataOra, before(now, SETTLED_AFTER)),
    ],
  })
}

function before(now: number, age: number): QueryToken {
  return value(new Date(now - age))
}

/** Of a mail's outcome. */
function isDue(outcome: QueryToken): QueryToken {
  return op('=', fn('coalesce', outcome, value('')), value(''))
}

/** Each once. */
async function keysIn(session: Session, query: QueryObject): Promise<string[]> {
  const rows = await dbVyk(session).rows({ dm: 'DBVyk', type: 's', ...query })
  return [...new Set(rows.map(({ Codice }) => plainText(Codice)))]
}

/** Money that was reserved for an order which never came, or was paid in another way in the end. */
async function liberaImporti(session: Session, town: string, now: number): Promise<void> {
  const { application } = session
  const app = await Appl.loadByKey(session, { Codice: town })
  if (!chiaveCarte(application, app)) return
  const stripe = apriCarte(application, app)
  for (const { id, status, created, metadata } of await pagamentiRecenti(stripe)) {
    if (status !== 'requires_capture' || !metadata.ordine) continue
    const ordine = await Ordine.loadByKey(session, { Codice: metadata.ordine })
    const isLeft = ordine ? !isDaIncassare(ordine) : created * 1000 < now - HOUR
    if (isLeft) await stripe.cancelPaymentIntent(id)
  }
}
