// What outlasts the page. Phones drop a page while its user is elsewhere, at the bank for instance; when it is loaded again,
// he finds it as he has left it. Nobody else who uses the app then does.

import { isRecord, parseObject } from '../../../common/values'
import type { Session } from '../../runtime'

type Name = 'vykScreens' | 'vykTyped'

/** Half an hour. Who comes back later begins anew. */
const DAYS = 1 / 48
/** Browsers refuse longer cookies, and would go on with the one before. */
const LONGEST = 4000
/** What ends a cookie, or has no place in one. */
const NOT_FOR_COOKIES = /[%;\s]|[^\x20-\x7e]/gu

export function keepState(session: Session, name: Name, state: unknown): void {
  const text = JSON.stringify({ user: userOf(session), state }).replace(NOT_FOR_COOKIES, encodeURIComponent)
  session.setCookie(name, text.length > LONGEST ? '' : text, { exdays: DAYS })
}

export function keptState(session: Session, name: Name): unknown {
  const kept = parseObject(decoded(session.cookies[name]))
  return isRecord(kept) && kept.user === userOf(session) ? kept.state : undefined
}

export function forgetState(session: Session, name: Name): void {
  session.setCookie(name, '', { exdays: 0 })
}

function decoded(value: unknown): unknown {
  try {
    return typeof value === 'string' ? decodeURIComponent(value) : value
  } catch {
    return undefined
  }
}

function userOf({ utente }: Session): string | null {
  return utente?.Codice ?? null
}
