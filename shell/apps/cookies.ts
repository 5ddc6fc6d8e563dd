// The cookies of all apps in the launcher's local storage: the app's name, a hyphen and the cookie's name are the key.

import { isRecord, parseJson } from '../../common/values'
import { LAUNCHER_KEYS } from '../launcher/storage'

const SECONDS_PER_DAY = 86_400

/** A cookie without days of life is removed. */
export function writeCookie(app: string, name: string, value: unknown, days: number): void {
  const expiry = Date.now() / 1000 + days * SECONDS_PER_DAY
  if (days > 0) localStorage.setItem(`${app}-${name}`, JSON.stringify({ value, expiry }))
  else localStorage.removeItem(`${app}-${name}`)
}

/** `apps`: the names of all apps. Cookies of one named "shop-2" don't belong to "shop". */
export function readCookies(app: string, apps: readonly string[]): Record<string, unknown> {
  const cookies: Record<string, unknown> = {}
  for (const key of Object.keys(localStorage).filter((each) => ownerOf(each, apps) === app)) {
    const entry = parseJson(localStorage.getItem(key) ?? '')
    if (isRecord(entry) && Number(entry.expiry) > Date.now() / 1000)
      cookies[key.slice(app.length + 1)] = entry.value
    else localStorage.removeItem(key)
  }
  return cookies
}

function ownerOf(key: string, apps: readonly string[]): string | undefined {
  if (LAUNCHER_KEYS.has(key)) return undefined
  const owners = apps.filter((name) => key.startsWith(`${name}-`))
  return owners.toSorted((a, b) => b.length - a.length)[0]
}
