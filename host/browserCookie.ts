// Tells the browsers apart that open a session here. No script and no address can make or read this cookie, so the ids
// of a session, which both could pass on, open nothing without it.

import type { IncomingMessage } from 'node:http'
import { generateUID36 } from '../common/ids'

const NAME = 'browser'

/** The browser's own id; empty for one that hasn't been here. */
export function browserOf(request: IncomingMessage): string {
  return allCookies(request)[NAME] ?? ''
}

/** Gives the browser its id, or leaves it the one that it has, which its other tabs need. */
export function nameBrowser(
  request: IncomingMessage,
  isSecure: boolean,
): { browser: string; cookie: string } {
  const browser = browserOf(request) || generateUID36()
  const cookie = `${NAME}=${browser}; Path=/; HttpOnly; SameSite=Lax${isSecure ? '; Secure' : ''}`
  return { browser, cookie }
}

/** The cookies that the application may know. */
export function cookiesOf(request: IncomingMessage): Record<string, string> {
  const { [NAME]: _browser, ...cookies } = allCookies(request)
  return cookies
}

function allCookies({ headers }: IncomingMessage): Record<string, string> {
  const pairs = (headers.cookie ?? '').split(';').map((pair) => pair.trim().split('='))
  return Object.fromEntries(pairs.filter(([name]) => name).map(([name, ...value]) => [name, value.join('=')]))
}
