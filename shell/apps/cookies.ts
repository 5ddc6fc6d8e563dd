// The cookies of all apps in the launcher's local storage: the app's name, a hyphen and the cookie's name are the key.

import { isRecord, parseJson } from '../../common/values'
import { LAUNCHER_KEYS } from '../launcher/storage'

const SECONDS_PER_DAY = 86_400

/** A cookie without days of life is removed. `apps`: the names of all apps. */
export function writeCookie(
  app: string,
  name: string,
  value: unknown,
  days: number,
  apps: readonly string[],
): void {
  const key = `${app}-${name}`
  if (ownerOf(key, apps) !== app) throw new Error(`The cookie can't be named ${name}`)
  const expiry = Date.now() / 1000 + days * SECONDS_PER_DAY
  if (days > 0) localStorage.setItem(key, JSON.stringify({ value, expiry }))
  else localStorage.removeItem(key)
}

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

/** Cookies of an app named "shop-2" don't belong to "shop". */
function ownerOf(key: string, apps: readonly string[]): string | undefined {
  if (LAUNCHER_KEYS.has(key)) return undefined
  const owners = apps.filter((name) => key.startsWith(`${name}-`))
  return owners.toSorted((a, b) => b.length - a.length)[0]
}
