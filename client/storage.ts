// What the browser keeps for the page. One that is told to keep nothing refuses even the look at it.

import { getCookie } from './cookies'

/** Kept for this tab alone, over reloads. */
export function tabStorage(): Storage | undefined {
  return available(() => sessionStorage)
}

/** Kept for all pages of the site. */
export function siteStorage(): Storage | undefined {
  return available(() => localStorage)
}

/**
 * An id that the host gave this tab. It never comes from the address, or whoever sends a link could choose in whose
 * session its reader types.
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
