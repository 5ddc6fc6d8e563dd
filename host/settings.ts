// What the environment says about how this server runs.

import { availableParallelism } from 'node:os'
import { existsSync } from 'node:fs'
import { access, constants, mkdir } from 'node:fs/promises'
import { once } from 'node:events'
import { createServer, isIP } from 'node:net'
import { dirname, isAbsolute, resolve } from 'node:path'
import { readServiceSettings } from '../common/serviceSettings'
import type { ServiceSettings } from '../common/serviceSettings'
import { amount, checkedSetting, oneOf, settingKinds, wholeNumber } from '../common/settingKinds'
import type { SettingKind } from '../common/settingKinds'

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
  /** Each process notes all steps of its database connections, in a file of `app/files/temp` in the data folder. */
  sqlLog: boolean
  /** Records what sessions do, for the viewer. With "queries" also their statements, without values. */
  trace: string
  /** Testers may file tickets, from a form over the app. */
  feedback: boolean
  /** Only the server of the development page says so. Its page may read the tickets, and try the app as a test does. */
  development?: boolean
  /** The tenant that a plain browser shows. A phone learns it from its shell. */
  launcherId: string
  /** Further origins, parted by blanks, whose pages may show the app in a frame. */
  shellOrigins: string
  /** The same: those whose scripts the app may add to its page. */
  scriptOrigins: string
  /** True behind a balancer that names the client's address in "x-forwarded-for". */
  trustProxy: boolean
  services: ServiceSettings
}

const ADDRESS: SettingKind = {
  words: 'an address of this machine, for example 0.0.0.0 for all of them',
  fits: (text) => text === 'localhost' || isIP(text) > 0,
}
const KILOBYTE = 1024
const MEGABYTE = 1024 * KILOBYTE
const SECOND = 1000
const MINUTE = 60 * SECOND
/** More processes would only fill the memory. */
const MOST_WORKERS = 256

/** Fails with a message for whoever starts the server. */
export function readSettings(environment: NodeJS.ProcessEnv, databaseUrl: string): HostSettings {
  const services = readServiceSettings(environment)
  // A key drawn at each start would end all logins, and other hosts of the same database would have another one.
  if (databaseUrl && !services.cipherKey)
    throw new Error('The setting CIPHER_KEY is missing: a long random text that stays the same')
  // Otherwise each version would have a folder of its own, without the pictures of the one before.
  if (databaseUrl && !isAbsolute(environment.DATA_DIR ?? ''))
    throw new Error(
      'The setting DATA_DIR must be the full path of a folder that stays when versions change. A town that ran without it ' +
        'has its pictures and keys in the folder "data" of its last version',
    )
  const text = (name: string, kind: SettingKind): string => checkedSetting(environment, name, kind)
  const number = (name: string, otherwise: number, kind: SettingKind): number =>
    Number(text(name, kind) || otherwise)
  const site = text('PUBLIC_URL', settingKinds.site)
  const trustProxy = text('TRUST_PROXY', settingKinds.flag) === 'true'
  // The proxy speaks TLS, so pages would look for this server where there is none.
  if (trustProxy && !site)
    throw new Error('The setting PUBLIC_URL is missing: the address of the proxy, like https://town.example')
  return {
    port: number('PORT', 8080, wholeNumber(0, 65_535)),
    bind: text('BIND', ADDRESS) || '127.0.0.1',
    publicUrl: site && new URL(site).origin,
    databaseUrl: checkedDatabaseUrl(databaseUrl),
    databaseConnections: number('DATABASE_CONNECTIONS', 20, wholeNumber(1)),
    statementTime: number('STATEMENT_TIME', 5 * MINUTE, amount('milliseconds', SECOND)),
    dataFolder: resolve(environment.DATA_DIR || 'data'),
    workers: number('WORKERS', Math.min(4, availableParallelism()), wholeNumber(1, MOST_WORKERS)),
    uploadLimit: number('UPLOAD_LIMIT', 10 * MEGABYTE, amount('bytes', KILOBYTE)),
    debug: text('LOG', oneOf('debug')) === 'debug',
    sqlLog: text('SQL_LOG', settingKinds.flag) === 'true',
    trace: text('TRACE', oneOf('on', 'off', 'queries')) || 'on',
    feedback: text('FEEDBACK', oneOf('on', 'off')) === 'on',
    launcherId: environment.LAUNCHER_ID ?? '',
    shellOrigins: text('SHELL_ORIGINS', settingKinds.origins),
    scriptOrigins: text('SCRIPT_ORIGINS', settingKinds.origins),
    trustProxy,
    services,
  }
}

/** Makes the folder of DATA_DIR if it isn't there. */
export async function mustBeUsable(dataFolder: string): Promise<void> {
  try {
    await makeFolder(dataFolder)
    await access(dataFolder, constants.W_OK)
  } catch (error) {
    throw new Error(`The setting DATA_DIR names a folder that can't be used: ${dataFolder}`, { cause: error })
  }
}

/** `mkdir` with "recursive" tries for ever where a folder takes no others, as that of an automounter. */
async function makeFolder(folder: string): Promise<void> {
  try {
    await mkdir(folder)
  } catch (error) {
    const { code } = error as NodeJS.ErrnoException
    if (code === 'EEXIST') return
    if (code !== 'ENOENT' || existsSync(dirname(folder))) throw error
    await makeFolder(dirname(folder))
    await makeFolder(folder)
  }
}

/** Fails when the server couldn't listen there at any port. */
export async function mustBeOwnAddress(bind: string): Promise<void> {
  const probe = createServer().listen(0, bind)
  try {
    await once(probe, 'listening')
  } catch (error) {
    throw new Error(`The setting BIND must be ${ADDRESS.words}: ${bind}`, { cause: error })
  }
  probe.close()
}

/** Fails with a message that doesn't contain the password. */
export function checkedDatabaseUrl(url: string): string {
  if (url === '' || isDatabase(url)) return url
  throw new Error(
    'The setting DATABASE_URL must be an address like postgres://user:password@host/name. In the password, / is written ' +
      'as %2F, @ as %40, # as %23, ? as %3F and % as %25',
  )
}

function isDatabase(url: string): boolean {
  try {
    const { protocol, password } = new URL(url)
    return /^postgres(ql)?:$/.test(protocol) && decodeURIComponent(password) !== undefined
  } catch {
    return false
  }
}
