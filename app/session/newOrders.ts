// Orders that have come in while a merchant's app was open. Each counts as new until he opens it or somebody works on it.
// Their rows are marked, and the browser's tab has their number: the till may show another page.

import type { Session } from '../../runtime'

/** `isNew`: false when the order has another state now, or when the merchant has opened it. */
export function noteOrder(session: Session, key: string, isNew: boolean): void {
  const { newOrders } = session
  if (newOrders.has(key) === isNew) return
  if (isNew) newOrders.add(key)
  else newOrders.delete(key)
  nameTab(session)
}

export function forgetNewOrders(session: Session): void {
  session.newOrders.clear()
  nameTab(session)
}

/** "(2) Borgochiaro a casa" */
export function nameTab({ appAttiva, newOrders, head }: Session): void {
  const name = appAttiva?.Nome ?? ''
  head.set({ headType: 'title', value: newOrders.size > 0 ? `(${newOrders.size}) ${name}` : name })
}
