// Orders that have come in since a merchant signed in. Each counts as new until he opens it or somebody works on it.
// Their rows are marked. Their number stands in the way to them, and in the browser's tab: the till may show another page.
// They outlast the page, which may be loaded again while the merchant is in the kitchen.

import { isRecord } from '../../common/values'
import { translatorOf } from '../../runtime'
import type { Session } from '../../runtime'
import type { Ordine } from '../data/orders/ordine'
import { vlStatoOrdine } from '../valueLists/app'
import { forgetState, keepState, keptState } from './keptState'

const RICEVUTI = { t: 'Ordini ricevuti' }
const UNO_NUOVO = { t: '1 nuovo' }
const NUOVI = { t: '@n nuovi' }
const WAITING = new Set<string | null>([vlStatoOrdine.Nuovo, vlStatoOrdine.PrenotazioneAperta])
/** For so long they are remembered. Shops close for a day each week, and some for weeks in summer. */
const DAYS = 30
/** So many keys fit into a cookie. One that is too long would be left out whole, with the number of the last order. */
const MOST_KEPT = 90

/** `isNew`: false when the order has another state now, or when the merchant has opened it. */
export function noteOrder(session: Session, key: string, isNew: boolean): void {
  if (mark(session, key, isNew)) showAndKeep(session)
}

/**
 * Notes what the cloud couldn't tell while the line was away. `latest`: the orders of the merchant's shop, the newest first.
 * An order gets its number when it is stored, so numbers tell which ones are later. Clocks don't. `unread`: the new ones from
 * before these were loaded. Whatever has so many orders after it was dealt with on another device.
 */
export function noteLatest(
  session: Session,
  latest: readonly Ordine[],
  unread: ReadonlySet<string> = new Set(),
): void {
  for (const key of unread) if (!latest.some(({ Codice }) => Codice === key)) mark(session, key, false)
  for (const ordine of latest) {
    const key = ordine.Codice!
    const isUnknown = isLater(session, ordine) && !session.toldOrders.has(key)
    if (isUnknown || session.newOrders.has(key)) mark(session, key, WAITING.has(ordine.StatoNegozio))
  }
  session.lastOrder = Number(latest[0]?.Numero ?? 0)
  showAndKeep(session)
}

/** Whether the order has come since the phone last looked. */
export function isLater({ lastOrder }: Session, ordine: Ordine | undefined): boolean {
  return lastOrder !== undefined && Number(ordine?.Numero) > lastOrder
}

/** Whether that changes anything. */
function mark({ newOrders, toldOrders }: Session, key: string, isNew: boolean): boolean {
  toldOrders.add(key)
  if (newOrders.has(key) === isNew) return false
  if (isNew) newOrders.add(key)
  else newOrders.delete(key)
  return true
}

function showAndKeep(session: Session): void {
  const { lastOrder } = session
  const newOrders = [...session.newOrders].slice(-MOST_KEPT)
  keepState(session, 'vykOrders', { lastOrder, newOrders }, DAYS)
  nameTab(session)
}

/** What this merchant's phone knew before the page was loaded again. */
export function recallNewOrders(session: Session): void {
  const kept = keptState(session, 'vykOrders')
  if (!isRecord(kept) || typeof kept.lastOrder !== 'number' || !Array.isArray(kept.newOrders)) return
  session.lastOrder = kept.lastOrder
  for (const key of kept.newOrders) session.newOrders.add(String(key))
  nameTab(session)
}

export function forgetNewOrders(session: Session): void {
  session.newOrders.clear()
  session.toldOrders.clear()
  session.lastOrder = undefined
  forgetState(session, 'vykOrders')
  nameTab(session)
}

/** "(2) Borgochiaro a casa" */
export function nameTab({ appAttiva, newOrders, head }: Session): void {
  const name = appAttiva?.Nome ?? ''
  head.set({ headType: 'title', value: newOrders.size > 0 ? `(${newOrders.size}) ${name}` : name })
}

/** "Ordini ricevuti · 2 nuovi" */
export function receivedOrders(session: Session): string {
  const { size: n } = session.newOrders
  const translate = translatorOf(session)
  return translate(RICEVUTI) + (n > 0 ? ` · ${translate(n === 1 ? UNO_NUOVO : NUOVI, { n })}` : '')
}
