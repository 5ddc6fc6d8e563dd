// What anybody may ask of the cloud, but not without end.

import type { Session } from '../../runtime'

/** Gives a question that each connection gets a yes to so many times. */
export function perConnection(most: number): (session: Session) => boolean {
  const counts = new WeakMap<Session, number>()
  return (session) => {
    const count = (counts.get(session) ?? 0) + 1
    counts.set(session, count)
    return count <= most
  }
}
