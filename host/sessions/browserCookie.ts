// Tells apart the browsers that open a session here. The ids of a session can be passed on by scripts and addresses.
// This cookie can't, and without it those ids open nothing.

import type { IncomingMessage } from 'node:http'
import { fromCookie } from '../../common/http/cookieText'
import { generateUID36 } from '../../common/ids'

const NAME = 'browser'

/** The browser's own id; empty for one that hasn't been here. */
export function browserOf(request: IncomingMessage): string {
  return allCookies(request)[NAME] ?? ''
}

/** Gives the browser an id. One that has an id keeps it, since its other tabs need it. */
export function nameBrowser(
  request: IncomingMessage,
  isSecure: boolean,
): { browser: string; cookie: string } {
  const browser = browserOf(request) || generateUID36()
  const cookie = `${NAME}=${browser}; Path=/; HttpOnly; SameSite=Lax${isSecure ? '; Secure' : ''}`
  return { browser, cookie }
}

/** The request's cookies without this one, which is not for the application. */
export function cookiesOf(request: IncomingMessage): Record<string, string> {
  const { [NAME]: _browser, ...cookies } = allCookies(request)
  return cookies
}

function allCookies({ headers }: IncomingMessage): Record<string, string> {
  const pairs = (headers.cookie ?? '').split(';').map((pair) => pair.trim().split('='))
  return Object.fromEntries(
    pairs.filter(([name]) => name).map(([name, ...value]) => [name, fromCookie(value.join('='))]),
  )
}
