// Gives a shop the body of a mail about its part of an order, without sending it.

import { sameKey } from '../../../../common/ids'
import type { Session } from '../../../../runtime'
import { inOwnSession } from '../../../../runtime/cloud'
import { inTown } from '../../../library/dates'
import { openForCustomer } from '../checkout/followUp.cloud'
import { openDossier } from './dossier.cloud'
import { composeLetter, reasonOf } from './mail.cloud'
import type { OrderMail } from './orderMails'

/**
 * Days after which the shop has no more business with the customer. His profile may have changed since, and he hasn't given
 * it a new address or telephone number.
 */
const PROFILE_DAYS = 30

/** The place of the greeting stays open. */
export async function mailBodyForShop(
  { application, visitor }: Session,
  IDOrdine: string,
  IDNegozio: string,
  mail: OrderMail,
): Promise<string> {
  const isOwn = sameKey(IDNegozio, visitor.shop)
  // The texts have the customer's language, so the session becomes his.
  const body = await inOwnSession(application, async (session) => {
    const ordine = isOwn ? await openForCustomer(session, IDOrdine) : null
    const dossier = ordine && (await openDossier(session, ordine))
    const reader = dossier?.parts.find(({ parte }) => sameKey(parte.IDNegozio, IDNegozio))
    if (!dossier || !reader) return undefined
    const message = reasonOf(reader.parte)
    // Customers order up to a year before the delivery.
    const isOld = inTown().diff(ordine.DataConsegna ?? ordine.DataOrdine, 'days') > PROFILE_DAYS
    const known = isOld ? { ...dossier, cliente: null } : dossier
    return composeLetter(session, known, { mail, reader, message, isOpen: true })
  })
  if (body === undefined) throw new Error('The shop has no such order')
  return body
}
