// The sweep: settles what lost processes and silent services have left behind orders. One runs at a time, over all hosts.

import { setTimeout as delay } from 'node:timers/promises'
import { plainText } from '../../../../common/texts'
import { fn, join, op, source, tableOf, value } from '../../../runtime'
import type { QueryToken, Session } from '../../../runtime'
import { inOwnSession } from '../../../session/serverSessions'
import { dbVyk } from '../../DBVyk/dbVyk'
import * as tables from '../../DBVyk/orderTables'
import { Appl } from '../tenants/appl'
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
  for (const Codice of await ordiniDaSeguire(session, now))
    await inOwnSession(session.application, (own) => seguiOrdine(own, Codice))
  await liberaImporti(session, now)
}

/** Those whose money isn't taken yet, and young ones of which customer or shop hasn't heard. */
async function ordiniDaSeguire(session: Session, now: number): Promise<string[]> {
  const ordine = source(tables.Ordine, 'O')
  const parte = source(tables.OrdineNegozio, 'P')
  const before = (age: number): QueryToken => value(new Date(now - age))
  const isUnpaid = op(
    'and',
    op('=', fn('coalesce', ordine.EsitoPagBool, value(true)), value(false)),
    op('is null', ordine.EsitoPagTesto),
  )
  const isSilent = ({ EsitoMail }: { readonly EsitoMail: QueryToken }): QueryToken =>
    op('=', fn('coalesce', EsitoMail, value('')), value(''))
  const isUntold = op(
    'and',
    op('or', isSilent(ordine), isSilent(parte)),
    op('>', ordine.DataOrdine, before(HOUR)),
  )
  const map = await dbVyk(session).query({
    qry: {
      dm: 'DBVyk',
      type: 's',
      select: [ordine.Codice],
      from: [tableOf(ordine), join(parte, parte.IDOrdine, ordine.Codice)],
      where: [
        op('>', ordine.DataOrdine, before(WEEK)),
        op('<', ordine.DataOrdine, before(SETTLED_AFTER)),
        op('or', isUnpaid, isUntold),
      ],
    },
  })
  return [...new Set(Array.from(map, (row) => plainText(row.getColumn('Codice'))))]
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
