// Reads what is printed on a receipt.

import { sameKey } from '../../../../common/ids'
import type { Session } from '../../../../runtime'
import { Negozio } from '../../shops/negozio'
import { Appl } from '../../tenants/appl'
import { setDescDatiConsegna } from '../openOrder.cloud'
import { Ordine } from '../ordine'
import { OrdineDettaglio } from '../ordineDettaglio'
import { OrdineNegozio } from '../ordineNegozio'
import { translateLines } from '../readersNames.cloud'
import { receiptText } from './receipt'

/** A shop can only print its own part of an order. */
export async function printReceipt(session: Session, IDOrdine: string, IDNegozio: string): Promise<string> {
  // When the shops differ, no query is made: the empty list leads to the same error as an order
  // that doesn't exist.
  const isOwn = sameKey(IDNegozio, session.visitor.shop)
  const [parte, ...others] = isOwn ? await OrdineNegozio.loadCollection(session, { IDOrdine, IDNegozio }) : []
  // Exactly one part must match. None and several both end here, so the figures printed later come
  // from one row.
  if (!parte || others.length > 0) throw new Error('The shop has no such order')
  const [ordine, lines, negozio] = await Promise.all([
    Ordine.loadByKey(session, { Codice: IDOrdine }),
    OrdineDettaglio.loadCollection(session, { IDOrdine, IDNegozio }, { orderBy: 'Codice' }),
    Negozio.loadByKey(session, { Codice: IDNegozio }),
  ])
  // An order that can't be loaded skips this query and is reported together with a lost app.
  const app = ordine && (await Appl.loadByKey(session, { Codice: ordine.IDApp }))
  if (!app || !negozio) throw new Error('The order has lost its shop or its app')
  // This has to finish before the text is built: setDescDatiConsegna writes the names of the time
  // band, payment and delivery into the order, and receiptText only reads them.
  await Promise.all([setDescDatiConsegna(ordine), translateLines(session, [...lines])])
  return receiptText({ ordine, parte, lines: [...lines], negozio, app })
}
