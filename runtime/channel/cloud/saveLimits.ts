// How much a visitor may save.

import type { Database } from '../../database/database'
import { databaseForNotes } from '../../database/otherDatabases'
import { findDocumentClass } from '../../documents/documentClass'
import { StatusError, TOO_MANY } from '../../errors/statusError'
import type { Session } from '../../session/session'
import { forNetwork, mayUse } from './limits'
import type { Limit } from './limits'

/** Documents that a user may save in an hour, and all guests of a network together. It may be that of a mobile carrier. */
const MOST_SAVED = 5000
/** The same for all together who have signed in from one network. */
const MOST_OF_USERS = 20_000
/** The same for one guest. */
const MOST_OF_GUEST = 1000
const SHARE_OF_GUEST = 25
/** What a guest with a cart may save when others of his network have used up its limit. */
const MOST_OF_KNOWN = 200
/** A document counts once for each piece of so many characters. */
const PIECE = 4000
/** The same for what binary columns get from somebody who has signed in: a day's pictures may come at once. */
const PIECE_OF_PICTURE = 100_000

/** Each save leaves its answer in the database for a while, and a guest's cart stays there, too. */
export async function mustHaveRoom(
  session: Session,
  store: Database,
  sent: readonly unknown[] = [],
): Promise<void> {
  const use = { amount: Math.max(sent.length, piecesOf(session, sent)) }
  const notes = databaseForNotes(session, store)
  if (await mayUse(session, notes, limitsOf(session), use)) return
  if (await session.application.knowsGuest?.(session)) {
    const own = { id: `saves of known guest ${nameOf(session)}`, most: MOST_OF_KNOWN }
    if (await mayUse(session, notes, [own], use)) return
  }
  throw new StatusError('Too many saves: try again later', TOO_MANY)
}

/**
 * Whoever saves without end is stopped by himself. A guest can become another one each time, and then keeps those from
 * beginning who are new in his network, but nobody who has signed in or filled a cart.
 */
function limitsOf(session: Session): Limit[] {
  const user = userOf(session)
  return user === undefined
    ? [
        { id: `saves of guest ${nameOf(session)}`, most: MOST_OF_GUEST, share: SHARE_OF_GUEST },
        ...forNetwork(session, 'save', MOST_SAVED),
      ]
    : [{ id: `saves of ${user}`, most: MOST_SAVED }, ...forNetwork(session, 'saves of users', MOST_OF_USERS)]
}

export function userOf({ application, visitor }: Session): string | undefined {
  return application.userOf?.(visitor)
}

/** Somebody unknown has only his connection. Otherwise all of his kind would count as one. */
export function nameOf({ visitor, id }: Session): string {
  return Object.keys(visitor).length > 0 ? JSON.stringify(visitor) : id
}

function piecesOf(session: Session, sent: readonly unknown[]): number {
  const isKnown = userOf(session) !== undefined
  let pictures = 0
  const texts = JSON.stringify(sent, function weigh(this: Record<string, unknown>, name, value: unknown) {
    const isPicture =
      isKnown &&
      typeof value === 'string' &&
      value.length > PIECE &&
      findDocumentClass(session.application, String(this['@s.type']))?.schema.columns.get(
        name.replace('@o.', ''),
      )?.datatype === 'bl'
    if (!isPicture) return value
    pictures += value.length
    return undefined
  })
  return Math.ceil(texts.length / PIECE + pictures / PIECE_OF_PICTURE)
}
