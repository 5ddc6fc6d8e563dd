// What the launcher keeps of an app between its starts.

import type { AppConfig } from '../../common/launcher'

export interface AppRecord extends AppConfig {
  /** A newer version, which lies beside this one and takes over at the app's next start. */
  next?: AppConfig
  /** The version before. It stays until this one has reported that it runs. */
  previous?: AppConfig
  /** So often this version has been started, and never reported that it runs. */
  starts?: number
  /** A version that never ran. It isn't installed again. */
  failed?: string
}

/** In the package of each app. */
export const FIRST_PAGE = 'client/offlineLocal.html'

const KEPT = [
  'name',
  'title',
  'version',
  'header',
  'url',
  'updateURL',
  'dir',
  'root',
  'online',
  'installed',
  'installing',
  'visible',
  'order',
  'icon',
  'kick',
  'beta',
  'removable',
  'buildDate',
  'userSegment',
  'digest',
  'next',
  'previous',
  'starts',
  'failed',
] as const satisfies readonly (keyof AppRecord)[]

/** Undefined for an app that isn't kept: one of a development server, or a first app without an address. */
export function keptRecord(record: AppRecord): AppRecord | undefined {
  if (record.ide || (record.root && (!record.url || record.url === 'root'))) return undefined
  return Object.fromEntries(KEPT.map((name) => [name, record[name]])) as unknown as AppRecord
}

const SHIPPED = 'root:'

/** The launcher came with this version of the app. */
export function isShipped({ url = '' }: AppConfig): boolean {
  return url.startsWith(SHIPPED)
}

/** The record of the version that came with the launcher. It replaces all that was installed. */
export function asShipped(config: AppConfig): AppRecord {
  const url = `${SHIPPED}${config.url ?? ''}`
  return { ...config, url, dir: undefined, next: undefined, previous: undefined, starts: undefined }
}

/** Two records with the same text have the same package, wherever it lies. */
export function versionOf({ version, buildDate, digest }: AppConfig): string {
  return [version, buildDate, digest].join(' ')
}
