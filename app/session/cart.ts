// The cart of the app's user. The cloud stores and prices it. The session has the same lines as the cloud.

import type { Session } from '../../runtime'
import { Carrello } from '../data/orders/cart/carrello'
import { isToReserve } from '../data/orders/cart/cartLines'
import { newCheckout } from './checkout'
import { noteStep } from './diary'

const CART_TO_TAKE = 'vykCartToTake'

/** Must be called when a user has signed in. He gets the cart that he has filled as a guest. */
export function mustTakeCart(session: Session): void {
  session.setCookie(CART_TO_TAKE, 'true', { exdays: 1 })
}

/** The connection may have broken while the user signed in. So this is done before the cart is used again. */
export async function takeCart(session: Session): Promise<void> {
  if (session.cookies[CART_TO_TAKE]) await restoreCart(session)
}

/** The lines stay in the order in which they were added, so that none moves while the customer changes quantities. */
export async function loadCart(session: Session): Promise<void> {
  if (session.cookies[CART_TO_TAKE]) await restoreCart(session)
  else session.carrello = await Carrello.loadCollection(session, {}, { orderBy: 'DataCreazione' })
}

/** For the start of the app, and when somebody has signed in. A cart whose shop takes no orders any more is dropped. */
export async function restoreCart(session: Session): Promise<void> {
  const isToTake = Boolean(session.cookies[CART_TO_TAKE])
  session.carrello = await Carrello.prendiCarrello(session, isToTake)
  if (isToTake) session.setCookie(CART_TO_TAKE, '', { exdays: 0 })
}

/**
 * Whether the cart is a request for a reservation. Such a request is answered by the shop, and nothing is delivered.
 */
export function isReservation({ carrello }: Session): boolean {
  return [...(carrello ?? [])].some(isToReserve)
}

/** Empties the cart. False when the cloud hasn't done so. */
export async function deleteCarrello(session: Session): Promise<boolean> {
  const lines = session.carrello
  for (const line of lines ?? []) line.deleted = true
  const isDeleted = lines ? await lines.save() : true
  noteStep(session, 'deleteCarrello() ', isDeleted ? 'Carrello eliminato' : 'Carrello non eliminato')
  if (isDeleted) newCheckout(session)
  else for (const line of lines!) line.deleted = false
  await loadCart(session)
  return isDeleted
}
