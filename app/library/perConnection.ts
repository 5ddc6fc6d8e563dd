// Limits how often one connection may ask the cloud for something.

import type { Session } from '../../runtime'

/** Makes a function that answers true for the first `most` calls of each connection. */
export function perConnection(most: number): (session: Session) => boolean {
  const counts = new WeakMap<Session, number>()
  return (session) => {
    const count = (counts.get(session) ?? 0) + 1
    counts.set(session, count)
    return count <= most
  }
}
