// What the launcher itself keeps in local storage.

import { parseJson } from '../../common/values'

const KEYS = {
  /** The apps that it knows. */
  apps: 'app-list',
  /** Name of the installed app that is started in place of the one that came with the launcher … */
  root: 'root',
  /** … as long as this is still the launcher's own version. */
  rootVersion: 'root-lv',
  /** The parameters of the apps, as they were last fetched. */
  parameters: 'app-params',
  /** For each app the group of users that this phone belongs to. */
  segments: 'user-segments',
  profile: 'profile-data',
  server: 'connect-server',
  user: 'connect-username',
  device: 'connect-devicename',
} as const

type Key = keyof typeof KEYS

/** Cookies of apps stand beside these. */
export const LAUNCHER_KEYS: ReadonlySet<string> = new Set(Object.values(KEYS))

export function stored(key: Key): string | null {
  return localStorage.getItem(KEYS[key])
}

/** Undefined for what is missing or can't be read. */
export function storedJson(key: Key): unknown {
  return parseJson(stored(key) ?? '')
}

export function store(key: Key, value: unknown): void {
  localStorage.setItem(KEYS[key], typeof value === 'string' ? value : JSON.stringify(value))
}

export function forget(key: Key): void {
  localStorage.removeItem(KEYS[key])
}
