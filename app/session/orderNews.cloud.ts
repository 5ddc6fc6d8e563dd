// Tells the phones of a shop, and those of the customer, that an order has changed.

import { sameKey } from '../../common/ids'
import type { Session, SyncMessage } from '../../runtime'
import { dbVyk } from '../tables/dbVyk'
import { confirmIdentity } from './identity.cloud'
import { ORDERS_CHANGED } from './orderNews'

interface News {
  readonly ordine: string | null
  readonly shop: string | null
  /** The customer. He needn't hear of an order that he has just placed. */
  readonly user?: string | null
  /** The order has just been placed. */
  readonly isNew?: boolean
}

/** The phones hear of it once it is stored. */
export function announceOrder(session: Session, news: News): void {
  dbVyk(session).afterCommit(() => session.sync?.broadcast({ type: ORDERS_CHANGED, ...news }))
}

/**
 * Asked for every connected phone, so it must be quick for those whom the news doesn't concern. Of the others, some may have
 * left the shop, or been signed out by a new password, since they last asked for anything.
 */
export function mayHear(session: Session, message: SyncMessage): boolean | Promise<boolean> {
  if (!concerns(session, message)) return false
  // While the database doesn't answer, what was known last counts.
  const renewed = confirmIdentity(session).catch(() => undefined)
  return renewed.then(() => concerns(session, message))
}

function concerns({ visitor }: Session, { type, shop, user }: SyncMessage): boolean {
  if (type !== ORDERS_CHANGED) return false
  return isSame(visitor.shop, shop) || isSame(visitor.user, user)
}

function isSame(known: string | undefined, key: unknown): boolean {
  return known !== undefined && sameKey(known, key)
}
