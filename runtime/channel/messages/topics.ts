// Decides whether a message concerns a receiver.

import { isRecord } from '../../../common/values'
import type { Topics } from '../types'

/** A record matches when each of its keys is there with a matching value. A list matches when any of its items does. */
export function topicsMatches(sent: Topics, wanted: Topics): boolean {
  if (sent === '*' || wanted === '*') return true
  if (Array.isArray(sent)) return sent.some((topics: Topics) => topicsMatches(topics, wanted))
  if (Array.isArray(wanted)) return wanted.some((topics: Topics) => topicsMatches(sent, topics))
  if (isRecord(sent)) {
    if (!isRecord(wanted)) return false
    return Object.entries(sent).every(
      ([name, value]) => Object.hasOwn(wanted, name) && topicsMatches(value, wanted[name]),
    )
  }
  return !isRecord(wanted) && sent === wanted
}
