// The cloud tells phones at once when an order of their shop or their user is new or has another state. Open screens then
// load what they show. After a lost connection they do so, too, because nobody has told them meanwhile.

import { sameKey } from '../../common/ids'
import { isRecord } from '../../common/values'
import type { Session } from '../../runtime'
import { Main } from '../screens/navigation/main'
import { showToast } from '../screens/shared/messages'
import { noteOrder } from './newOrders'

export const ORDERS_CHANGED = 'ordersChanged'
const NUOVO_ORDINE = { id: 'ORNyf3kl1T30Koo4hclxxg==', t: 'Nuovo ordine!' }

/** `ordine`: the key of the order. Without it, any may have changed. */
export function showOrderNews(session: Session, ordine?: unknown, isNew = false): void {
  // An app that is still starting loads everything anyway.
  if (!session.appAttiva) return
  if (session.esercente && typeof ordine === 'string') {
    const top = Main.of(session)?.stack.top
    // The list marks it, and other screens show nothing of it.
    if (isNew && !session.newOrders.has(ordine) && top && top.className !== 'MieiOrdini')
      showToast(session, NUOVO_ORDINE)
    noteOrder(session, ordine, isNew)
  }
  Main.postMessage(session, { type: ORDERS_CHANGED, ordine })
}

/** Whether a message to a screen says that this order may have changed, or, without a key, any order. */
export function isOrderNews(message: unknown, key?: string | null): boolean {
  if (!isRecord(message) || message.type !== ORDERS_CHANGED) return false
  return !key || !message.ordine || sameKey(message.ordine, key)
}
