// The page's own cookies.

import { toCookie } from '../../common/http/cookieText'

const LONG_AGO = 'Thu, 01 Jan 1970 00:00:01 GMT'

/** The cookie's value as it stands there, or the empty text. */
export function getCookie(name: string): string {
  const cookies = document.cookie.split(';').map((cookie) => cookie.trimStart())
  return cookies.find((cookie) => cookie.startsWith(`${name}=`))?.slice(name.length + 1) ?? ''
}

export interface CookieOptions {
  expires: Date
  path?: string | undefined
  secure?: boolean | undefined
  samesite?: string | undefined
}

/**
 * A cookie may let its user in. When the page has come over a ciphered line, the browser never sends it over another one.
 */
export function writeCookie(
  name: string,
  value: string,
  { expires, path = '/', secure = location.protocol === 'https:', samesite }: CookieOptions,
): void {
  const limits = (secure ? '; secure' : '') + (samesite ? `; samesite=${samesite}` : '')
  document.cookie = `${name}=${toCookie(value)}; expires=${expires.toUTCString()}; path=${path}${limits}`
}

export function deleteCookie(name: string, path?: string): void {
  document.cookie = `${name}=;expires=${LONG_AGO}${path === undefined ? '' : `;path=/${path}`}`
}
