// Limits how many orders of a day a customer is written to about. He may have registered with the address of somebody else, and to
// order costs him nothing.

import { op, source, tableOf, value } from '../../../../runtime'
import type { Session } from '../../../../runtime'
import { sendsMails } from '../../../../runtime/cloud'
import { dbVyk } from '../../../tables/dbVyk'
import * as tables from '../../../tables/orderTables'
import type { Ordine } from '../ordine'

const MOST_ORDERS = 20
const DAY = 24 * 3_600_000

/**
 * Whether mails about this order reach its customer. Those about further ones only go to the town. The stored orders decide that, so
 * the checkout promises just what is sent later.
 */
export async function reachesCustomer(session: Session, { IDUtente, DataOrdine }: Ordine): Promise<boolean> {
  if (!sendsMails(session.application.cloudServices)) return false
  const ordine = source(tables.Ordine)
  const earlier = await dbVyk(session).rows({
    select: [ordine.Codice],
    from: [tableOf(ordine)],
    where: [
      op('=', ordine.IDUtente, value(IDUtente)),
      op('<', ordine.DataOrdine, value(DataOrdine)),
      op('>', ordine.DataOrdine, value(new Date(DataOrdine!.getTime() - DAY))),
    ],
    top: value(MOST_ORDERS),
  })
  return earlier.length < MOST_ORDERS
}
