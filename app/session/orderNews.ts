// The cloud tells phones at once when an order of their shop or their user is new or has another state. Open screens then
// load what they show. After a lost connection they do so, too, because nobody has told them meanwhile.

import { sameKey } from '../../common/ids'
import { isRecord } from '../../common/values'
import type { Session } from '../../runtime'
import { Ordine } from '../data/orders/ordine'
import { Main } from '../screens/navigation/main'
import { showToast } from '../screens/shared/messages'
import { noteLatest, noteOrder } from './newOrders'

/** So many orders may have come to a shop while its line was away. */
const MOST_MISSED = 100
export const ORDERS_CHANGED = 'ordersChanged'
const LIST = 'MieiOrdini'
const NUOVO_ORDINE = { id: 'ORNyf3kl1T30Koo4hclxxg==', t: 'Nuovo ordine!' }

/** `ordine`: the key of the order. Without it, any may have changed. */
export function showOrderNews(session: Session, ordine?: unknown, isNew = false): void {
  // An app that is still starting loads everything anyway.
  if (!session.appAttiva) return
  if (session.esercente && typeof ordine === 'string') {
    if (isNew && !session.newOrders.has(ordine)) tellOfNew(session)
    noteOrder(session, ordine, isNew)
  }
  Main.postMessage(session, { type: ORDERS_CHANGED, ordine })
}

/** The list marks new orders, and other screens show nothing of them. */
function tellOfNew(session: Session): void {
  const screen = screenOnTop(session)
  // At the bottom it would cover what he is writing to a customer.
  if (screen && screen !== LIST) showToast(session, NUOVO_ORDINE, { position: 'top' })
}

function screenOnTop(session: Session): string | undefined {
  return Main.of(session)?.stack.top?.className
}

/**
 * Tells a merchant of the orders that have come while his line was away, or his page was loaded again. Where the phone knows
 * of none yet, the latest one says which are to come.
 */
export async function tellOfMissedOrders(session: Session): Promise<void> {
  const { esercente, lastOrder, newOrders } = session
  // The list looks for itself.
  if (!esercente || screenOnTop(session) === LIST) return
  const unread = new Set(newOrders)
  const most = lastOrder === undefined && unread.size === 0 ? 1 : MOST_MISSED
  try {
    const latest = [...(await Ordine.getOrdiniWhere(session, null, '', most, 0, false))]
    if (session.esercente !== esercente) return
    const known = new Set(newOrders)
    noteLatest(session, latest, unread)
    if ([...newOrders].some((key) => !known.has(key))) tellOfNew(session)
    Main.postMessage(session, { type: ORDERS_CHANGED })
  } catch (error) {
    // The line is away again. Once it is back, this is done anew.
    session.dttobj.addWarning('', `Orders may have been missed: ${String(error)}`)
  }
}

/** Whether a message to a screen says that this order may have changed, or, without a key, any order. */
export function isOrderNews(message: unknown, key?: string | null): boolean {
  if (!isRecord(message) || message.type !== ORDERS_CHANGED) return false
  return !key || !message.ordine || sameKey(message.ordine, key)
}
