// Looks for an order that may have been placed before.

import { sameKey } from '../../../../common/ids'
import { plainText } from '../../../../common/texts'
import { op, source, tableOf, translatorOf, value } from '../../../../runtime'
import type { Session } from '../../../../runtime'
import { dbVyk } from '../../../tables/dbVyk'
import * as tables from '../../../tables/orderTables'
import type { OrderAnswer } from './orderRequest'
import { Refusal } from './refusal'

const DI_UN_ALTRO = { t: "L'ordine non è partito: apri di nuovo l'app e riprova." }

/** A key that somebody else has used is refused. */
export async function findPlaced(session: Session, Codice: string): Promise<OrderAnswer | undefined> {
  const ordine = await findOrder(session, Codice)
  if (!ordine) return undefined
  if (!sameKey(ordine.IDUtente, session.visitor.user)) throw new Refusal(translatorOf(session)(DI_UN_ALTRO))
  return placed(ordine)
}

/** The answer for the phone that has sent it. */
export function placed({ Codice, Numero }: Readonly<Record<'Codice' | 'Numero', unknown>>): OrderAnswer {
  return { EsitoBool: true, Testo: '', Codice: plainText(Codice), Numero: plainText(Numero) }
}

/** Most orders are sent only once, so this reads no more than it must. */
export async function findOrder(session: Session, key: string) {
  const ordine = source(tables.Ordine)
  const { Codice, IDUtente, Numero } = ordine
  const [found] = await dbVyk(session).rows({
    select: [Codice, IDUtente, Numero],
    from: [tableOf(ordine)],
    where: [op('=', Codice, value(key))],
  })
  return found
}
