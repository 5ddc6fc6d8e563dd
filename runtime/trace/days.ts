// The trace has a folder for each day, by Greenwich time. So old days can be removed whole, and readers need only look at
// the days that they ask for.

import { isGuid } from '../../common/ids'
import type { TracedSession } from './items'

const DAY = /^\d{4}-\d{2}-\d{2}$/

export function dayOf(moment: Date): string {
  return moment.toISOString().slice(0, 10)
}

export function isDay(name: string): boolean {
  return DAY.test(name)
}

/** Under this text the trace of a session can be found later. It opens nothing by itself. */
export function traceAddressOf({ start, sessionID }: Pick<TracedSession, 'start' | 'sessionID'>): string {
  return `${dayOf(start)}/${sessionID}`
}

/** The parts of such a text. Fails for any other. */
export function readTraceAddress(address: string): { day: string; sessionID: string } {
  const [day = '', sessionID = '', ...more] = address.split('/')
  if (!isDay(day) || !isGuid(sessionID) || more.length > 0) throw new Error('This is no address of a trace')
  return { day, sessionID }
}
