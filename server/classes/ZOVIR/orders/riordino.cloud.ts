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
import { apriCarte, pagamentiRecenti } from './pagamento.cloud'
import { seguiOrdine } from './seguiti.cloud'

const MINUTE = 60_000
const INTERVAL = 3 * MINUTE
/** Younger orders are still being told about. */
const SETTLED_AFTER = 2 * MINUTE
/** A customer may take as long to prove to his bank who he is, and later nobody should hear of an old order as new. */
const HOUR = 60 * MINUTE
/** As long as a reservation holds. */
const WEEK = 7 * 24 * HOUR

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
  await liberaImporti(session, now)
}

/** One that fails must not keep the others waiting for ever. */
async function riprendi(
  session: Session,
  codici: readonly string[],
  seguito: (own: Session, Codice: string) => Promise<void>,
): Promise<void> {
  const { application } = session
  for (const Codice of codici)
    try {
      await inOwnSession(application, (own) => seguito(own, Codice))
    } catch (error) {
      application.log('WARN', `The sweep can't settle ${Codice}: ${String(error)}`, 'orders')
    }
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

/** Money that was reserved for an order which never came. */
async function liberaImporti(session: Session, now: number): Promise<void> {
  for (const app of await Appl.loadCollection(session, {})) {
    const stripe = apriCarte(session.application, app)
    for (const { id, status, created, metadata } of await pagamentiRecenti(stripe)) {
      const isOld = created * 1000 < now - HOUR
      if (status !== 'requires_capture' || !isOld || !metadata.ordine) continue
      if (!(await Ordine.loadByKey(session, { Codice: metadata.ordine })))
        await stripe.cancelPaymentIntent(id)
    }
  }
}
