// The cart of the app's user. The cloud stores and prices it. The session has the same lines as the cloud.

import type { Session } from '../../runtime'
import { Carrello } from '../data/orders/cart/carrello'
import { isToReserve } from '../data/orders/cart/cartLines'
import { closureOn } from '../data/shops/chiusuraNegozio'
import { Negozio } from '../data/shops/negozio'
import { newCheckout } from './checkout'
import { noteStep } from './diary'

const CART_TO_TAKE = 'vykCartToTake'

/** Must be called when a user has signed in. He gets the cart that he has filled as a guest. */
export function mustTakeCart(session: Session): void {
  session.setCookie(CART_TO_TAKE, 'true', { exdays: 1 })
}

/** The connection may have broken while the user signed in. So this is done before the cart is used again. */
export async function takeCart(session: Session): Promise<void> {
  if (!session.cookies[CART_TO_TAKE]) return
  await Carrello.prendiCarrello(session)
  session.setCookie(CART_TO_TAKE, '', { exdays: 0 })
}

/** The lines stay in the order in which they were added, so that none moves while the customer changes quantities. */
export async function loadCart(session: Session): Promise<void> {
  await takeCart(session)
  session.carrello = await Carrello.loadCollection(session, {}, { orderBy: 'DataCreazione' })
}

export async function restoreCart(session: Session): Promise<void> {
  await loadCart(session)
  await checkCart(session)
}

/** A cart of an earlier day is dropped when its shop takes no orders any more. */
export async function checkCart(session: Session): Promise<void> {
  const closed = await findClosedShop(session)
  if (!closed) return
  if (closed.Attivo)
    noteStep(session, 'deleteCarrelloNegozioChiuso() ', 'Negozio del carrello recuperato chiuso')
  else noteStep(session, 'deleteCarrelloNegozioNonAttivo() ', 'Negozio del carrello recuperato non attivo')
  await deleteCarrello(session)
}

/** The shop of the cart, if it takes no orders now. */
export async function findClosedShop(session: Session): Promise<Negozio | undefined> {
  const [first] = session.carrello ?? []
  const shop = first && (await Negozio.loadByKey(session, { Codice: first.IDNegozio }))
  if (!shop) return undefined
  return !shop.Attivo || (await closureOn(session, shop)) ? shop : undefined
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
