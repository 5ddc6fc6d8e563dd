// The sweep: settles what lost processes and silent services have left behind orders. One runs at a time, over all hosts.

import { setTimeout as delay } from 'node:timers/promises'
import { plainText } from '../../../../common/texts'
import { fn, join, op, source, tableOf, value } from '../../../runtime'
import type { QueryObject, QueryToken, Session } from '../../../runtime'
import { inOwnSession } from '../../../session/serverSessions'
import { StripeFailure } from '../../../connectors/stripe/failure'
import type { Stripe } from '../../../connectors/stripe/stripe'
import { dbVyk } from '../../DBVyk/dbVyk'
import * as tables from '../../DBVyk/orderTables'
import { Appl } from '../tenants/appl'
import { ESITI } from './avvisi/esiti'
import { rispondi } from './avvisi/risposta.cloud'
import { Ordine } from './ordine'
import { apriCarte, chiaveCarte, bloccoPagamenti, isAperto, pagamentiDal } from './pagamento.cloud'
import type { Intent } from './pagamento.cloud'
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

/** From when on the payments of a town may still be open, in the card service's seconds. All before are settled. */
type DaRileggere = Map<string, number>

/** As long as the session lives. */
export async function riordinaSempre(session: Session): Promise<void> {
  const daRileggere: DaRileggere = new Map()
  while (session.application.sessionMap.has(session.id)) {
    try {
      await dbVyk(session).exclusively('riordino', () => riordina(session, Date.now(), daRileggere))
    } catch (error) {
      session.application.log('WARN', `The sweep of orders failed: ${String(error)}`, 'orders')
    }
    await delay(INTERVAL, undefined, { ref: false })
  }
}

export async function riordina(
  session: Session,
  now = Date.now(),
  daRileggere: DaRileggere = new Map(),
): Promise<void> {
  await riprendi(session, await ordiniDaSeguire(session, now), seguiOrdine)
  await riprendi(session, await risposteDaDare(session, now), rispondi)
  const towns = await Appl.loadCollection(session, {})
  await riprendi(
    session,
    Array.from(towns, ({ Codice }) => Codice ?? ''),
    (own, Codice) => liberaImporti(own, Codice, now, daRileggere),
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
    for (const Codice of waiting) {
      // A server that stops ends what it has begun, and leaves the rest to the next one.
      if (!application.sessionMap.has(session.id)) return
      try {
        await inOwnSession(application, (own) => seguito(own, Codice))
      } catch (error) {
        application.log('WARN', `The sweep can't settle ${Codice}: ${String(error)}`, 'orders')
      }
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

/** Lets go of the money that no order will ask for. */
async function liberaImporti(
  session: Session,
  town: string,
  now: number,
  daRileggere: DaRileggere,
): Promise<void> {
  const { application } = session
  const app = await Appl.loadByKey(session, { Codice: town })
  if (!chiaveCarte(application, app)) return
  const stripe = apriCarte(application, app)
  const pagamenti = await pagamentiDal(stripe, daRileggere.get(town))
  let oldest = pagamenti[0]?.created
  for (const pagamento of pagamenti) {
    if (!pagamento.metadata.ordine || !isAperto(pagamento)) continue
    try {
      if (await liberaImporto(session, stripe, pagamento, now)) continue
    } catch (error) {
      // What the service refuses for one payment keeps no other waiting.
      if (!(error instanceof StripeFailure) || error.type === 'no_answer') throw error
    }
    oldest = pagamento.created
  }
  if (oldest !== undefined) daRileggere.set(town, oldest)
}

/** False while its order may still need it. */
async function liberaImporto(
  session: Session,
  stripe: Stripe,
  { id, created, metadata }: Intent,
  now: number,
): Promise<boolean> {
  const isLeft = async (): Promise<boolean> => {
    const ordine = await Ordine.loadByKey(session, { Codice: metadata.ordine })
    return ordine ? !isDaIncassare(ordine) : created * 1000 < now - HOUR
  }
  if (!(await isLeft())) return false
  // Just now the customer may be sending the order after all.
  return dbVyk(session).exclusively(bloccoPagamenti(metadata.utente), async () => {
    if (!(await isLeft())) return false
    // Whoever has taken the money meanwhile has noted it at the order only afterwards.
    if (isAperto(await stripe.getPaymentIntent(id))) await stripe.cancelPaymentIntent(id)
    return true
  })
}
