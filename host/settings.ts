// What the environment says about how this server runs.

import { availableParallelism } from 'node:os'
import { resolve } from 'node:path'
import { readServiceSettings } from '../common/serviceSettings'
import type { ServiceSettings } from '../common/serviceSettings'

export interface HostSettings {
  port: number
  /** Address to listen on. */
  bind: string
  /**
   * The address under which phones and browsers reach this server, without a final "/". Empty: the machine's own name.
   */
  publicUrl: string
  databaseUrl: string
  /**
   * How many database connections all processes of this host have together. PostgreSQL allows 100 unless told otherwise,
   * so four hosts can share one as they are. The processes themselves are busy long before these connections are.
   */
  databaseConnections: number
  /** Milliseconds after which a statement is given up; 0 for never. */
  statementTime: number
  /** The folder with the app's files. Hosts behind one balancer share it. */
  dataFolder: string
  /** Child processes that run the application. */
  workers: number
  /** Most bytes of one uploaded file. */
  uploadLimit: number
  /** True with LOG=debug: the log also has debug entries and all statements, these without values. */
  debug: boolean
  /** Records what sessions do, for the viewer. With "queries" also their statements, without values. */
  trace: string
  /** The tenant that a plain browser shows. A phone learns it from its shell. */
  launcherId: string
  /** Further origins, parted by blanks, whose pages may show the app in a frame. */
  shellOrigins: string
  /** True behind a balancer that names the client's address in "x-forwarded-for". */
  trustProxy: boolean
  services: ServiceSettings
}

const MEGABYTE = 1024 * 1024
const MINUTE = 60_000

/** Fails with a message for whoever starts the server. */
export function readSettings(environment: NodeJS.ProcessEnv, databaseUrl: string): HostSettings {
  const services = readServiceSettings(environment)
  // A key drawn at each start would end all logins, and other hosts of the same database would have another one.
  if (databaseUrl && !services.cipherKey)
    throw new Error('The setting CIPHER_KEY is missing: a long random text that stays the same')
  return {
    port: whole(environment.PORT, 8080),
    bind: environment.BIND || '127.0.0.1',
    publicUrl: (environment.PUBLIC_URL ?? '').replace(/\/$/, ''),
    databaseUrl,
    databaseConnections: whole(environment.DATABASE_CONNECTIONS, 20),
    statementTime: whole(environment.STATEMENT_TIME, 5 * MINUTE),
    dataFolder: resolve(environment.DATA_DIR || 'data'),
    workers: Math.max(1, whole(environment.WORKERS, Math.min(4, availableParallelism()))),
    uploadLimit: whole(environment.UPLOAD_LIMIT, 10 * MEGABYTE),
    debug: environment.LOG === 'debug',
    trace: environment.TRACE ?? 'on',
    launcherId: environment.LAUNCHER_ID ?? '',
    shellOrigins: environment.SHELL_ORIGINS ?? '',
    trustProxy: environment.TRUST_PROXY === 'true',
    services,
  }
}

function whole(text: string | undefined, otherwise: number): number {
  const value = Number(text || otherwise)
  return Number.isInteger(value) && value >= 0 ? value : otherwise
}
