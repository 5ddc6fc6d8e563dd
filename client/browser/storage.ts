// The browser's storage for the page. Some browsers refuse it, and then even reading the property throws.

import { isRecord, parseObject } from '../../common/values'
import { getCookie } from './cookies'

/** Storage for this tab alone. It stays when the page is loaded again. */
export function tabStorage(): Storage | undefined {
  return available(() => sessionStorage)
}

/** Storage for all pages of the site. */
export function siteStorage(): Storage | undefined {
  return available(() => localStorage)
}

/** The app's cookies begin so in that storage. */
export const APP_COOKIE = 'lscookie-'

/** Whether it is empty of them: nobody has been here, or the browser has cleared it. */
export function hasNoCookies(storage: Storage): boolean {
  return !Object.keys(storage).some((key) => key.startsWith(APP_COOKIE))
}

/** Whether the app's cookie of this name has a value. See `lscookies`. */
export function hasCookie(name: string): boolean {
  const kept = parseObject(siteStorage()?.getItem(APP_COOKIE + name))
  return isRecord(kept) && Boolean(kept.value) && Number(kept.expiry) > Date.now() / 1000
}

/**
 * An id that the host has given to this tab. It is never read from the address: whoever sends a link could otherwise
 * choose the session in which its reader types.
 */
export function keptId(name: 'sid' | 'cid'): string {
  return tabStorage()?.getItem(name) || getCookie(name)
}

function available(storage: () => Storage): Storage | undefined {
  try {
    return storage()
  } catch {
    return undefined
  }
}
