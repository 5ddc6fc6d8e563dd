// Phones lose their connections, and each new one is a session of its own. Whoever reads wants to see the person: all that one
// did without a long pause is one visit.

import type { FoundSession } from '../../trace/reading'

export interface Visit {
  /** Empty for somebody who hasn't signed in. */
  readonly name: string
  readonly start: Date
  /** Missing while the visit goes on. */
  readonly end: Date | undefined
  readonly problem: string
  /** The latest first. */
  readonly sessions: readonly FoundSession[]
}

const PAUSE = 10 * 60_000

/** `sessions`: those of one day, the latest first. The visits come in the same order. */
export function visitsOf(sessions: readonly FoundSession[]): Visit[] {
  const visits: FoundSession[][] = []
  const latest = new Map<string, FoundSession[]>()
  for (const session of sessions) {
    const { sessionName: name = '' } = session
    const known = latest.get(name)
    const next = known?.at(-1)
    if (name && known && next && next.start.getTime() - session.updated.getTime() < PAUSE) known.push(session)
    else {
      const visit = [session]
      visits.push(visit)
      latest.set(name, visit)
    }
  }
  return visits.map(describe)
}

function describe(sessions: readonly FoundSession[]): Visit {
  const isOpen = sessions.some(({ end, isLost }) => !end && !isLost)
  const times = sessions.map(({ start }) => start.getTime())
  return {
    name: sessions[0]?.sessionName ?? '',
    start: new Date(Math.min(...times)),
    end: isOpen ? undefined : sessions[0]?.updated,
    problem: worstOf(sessions),
    sessions,
  }
}

/** Why the cloud has refused something tells more than an error, and an error more than a lost process. */
function worstOf(sessions: readonly FoundSession[]): string {
  const worst = sessions.find(({ refusals }) => refusals) ?? sessions.find(({ exceptions }) => exceptions)
  if (worst) return worst.problem ?? ''
  return sessions.some(({ isLost }) => isLost) ? 'Il processo del server si è interrotto' : ''
}
