// The cloud tells phones at once when an order of their shop or their user is new or has another state. Open screens then
// load what they show. After a lost connection they do so, too, because nobody has told them meanwhile.

import { sameKey } from '../../common/ids'
import { isRecord } from '../../common/values'
import type { Session } from '../../runtime'
import { Ordine } from '../data/orders/ordine'
import { Main } from '../screens/navigation/main'
import { showToast } from '../screens/shared/messages'
import { vlStatoOrdine } from '../valueLists/app'
import { noteOrder } from './newOrders'

const { Nuovo, PrenotazioneAperta } = vlStatoOrdine
/** So many orders may have come to a shop while its line was away. */
const MOST_MISSED = 100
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

/** Tells a merchant of the orders that have come while his line was away. */
export async function tellOfMissedOrders(session: Session): Promise<void> {
  if (!session.esercente) return
  let latest: Iterable<Ordine> = []
  try {
    latest = await Ordine.getOrdiniWhere(session, null, '', MOST_MISSED, 0, false)
  } catch (error) {
    // The line is away again. Once it is back, this is done anew.
    session.dttobj.addWarning('', `Orders may have been missed: ${String(error)}`)
  }
  for (const { Codice, DataOrdine, StatoNegozio } of latest) {
    const isNew = StatoNegozio === Nuovo || StatoNegozio === PrenotazioneAperta
    const hasCome = DataOrdine !== null && DataOrdine.getTime() > session.merchantSince
    if (isNew && hasCome && !session.toldOrders.has(Codice!)) showOrderNews(session, Codice, true)
  }
}

/** Whether a message to a screen says that this order may have changed, or, without a key, any order. */
export function isOrderNews(message: unknown, key?: string | null): boolean {
  if (!isRecord(message) || message.type !== ORDERS_CHANGED) return false
  return !key || !message.ordine || sameKey(message.ordine, key)
}
