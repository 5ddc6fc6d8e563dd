// What outlasts the page. Phones drop a page while its user is elsewhere, at the bank for instance; when it is loaded again,
// he finds it as he has left it. Nobody else who uses the app then does.

import { isRecord, parseObject } from '../../common/values'
import type { Session } from '../../runtime'

type Name = 'vykScreens' | 'vykTyped' | 'vykCheckout' | 'vykOrders'

/** Half an hour. Who comes back later begins anew. */
export const DAYS = 1 / 48
/** Browsers refuse longer cookies, and would go on with the one before. */
const LONGEST = 4000
/** What ends a cookie, or has no place in one. */
const NOT_FOR_COOKIES = /[%;\s]|[^\x20-\x7e]/gu

/** False when the state is too long. Then nothing is kept. */
export function keepState(session: Session, name: Name, state: unknown, exdays = DAYS): boolean {
  const text = JSON.stringify({ user: userOf(session), state }).replace(NOT_FOR_COOKIES, encodeURIComponent)
  const fits = text.length <= LONGEST
  session.setCookie(name, fits ? text : '', { exdays })
  return fits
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
