// Orders that have come in while a merchant's app was open. Each counts as new until he opens it or somebody works on it.
// Their rows are marked. Their number stands in the way to them, and in the browser's tab: the till may show another page.

import type { Session } from '../../runtime'
import { translatorOf } from '../library/translation'

const RICEVUTI = { t: 'Ordini ricevuti' }
const UNO_NUOVO = { t: '1 nuovo' }
const NUOVI = { t: '@n nuovi' }

/** `isNew`: false when the order has another state now, or when the merchant has opened it. */
export function noteOrder(session: Session, key: string, isNew: boolean): void {
  const { newOrders, toldOrders } = session
  toldOrders.add(key)
  if (newOrders.has(key) === isNew) return
  if (isNew) newOrders.add(key)
  else newOrders.delete(key)
  nameTab(session)
}

export function forgetNewOrders(session: Session): void {
  session.newOrders.clear()
  session.toldOrders.clear()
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
