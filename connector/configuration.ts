// What the cloud may use of this machine. Whatever the configuration doesn't name, the cloud doesn't reach.

import { readFile } from 'node:fs/promises'
import { dirname, resolve } from 'node:path'
import { isSafeAddress } from '../common/serviceSettings'
import { isRecord, parseJson } from '../common/values'

/** As it stands in the file, in JSON. */
export interface Configuration {
  /** The name under which the cloud knows this connector. */
  readonly name: string
  /** The cloud's address. Hosts behind a balancer are named one by one, since each has its own processes. */
  readonly cloud: string | readonly string[]
  readonly databases?: Readonly<Record<string, DatabasePlace>>
  readonly folders?: Readonly<Record<string, FolderPlace>>
  /** Origins that the cloud may ask over HTTP from here, for example "http://scales.local:8080". */
  readonly addresses?: readonly string[]
  readonly plugins?: Readonly<Record<string, PluginPlace>>
  /** Proves to the cloud who this is. The setting CONNECTOR_KEY comes before it. */
  readonly key?: string
  /**
   * Who knows it may change this configuration and the program from the cloud. Without one, nobody may. The application must
   * not know it, since what it reaches is said here.
   */
  readonly adminKey?: string
}

const DATABASE_KINDS = ['postgres', 'mysql', 'sqlserver', 'oracle'] as const

export interface DatabasePlace {
  readonly kind: (typeof DATABASE_KINDS)[number]
  /**
   * For example postgres://user:password@host/name. The cloud can do there whatever this user can. A MySQL whose times the
   * cloud reads in a zone (`compiler.timeZone`) needs "?ownTime=true".
   */
  readonly address: string
  /** The most connections at a time. */
  readonly connections?: number
}

export interface FolderPlace {
  readonly path: string
  readonly readOnly?: boolean
}

export interface PluginPlace {
  /** A script. What it exports can be called. */
  readonly module?: string
  /** The company's directory: address, base and reader's login. */
  readonly activeDirectory?: Readonly<Record<string, unknown>>
}

export interface Settings extends Configuration {
  readonly key: string
}

type Environment = Readonly<Record<string, string | undefined>>

/** Fails with a message for whoever starts the connector. */
export async function readConfiguration(file: string, environment: Environment): Promise<Settings> {
  return check(parseJson(await readFile(file, 'utf8')), file, environment)
}

/** The text of the file after a change from the cloud. Who the connector is and whom it serves stay as they are. */
export async function changedConfiguration(
  file: string,
  given: unknown,
  environment: Environment,
): Promise<string> {
  const { name, cloud, key, adminKey } = parseJson(await readFile(file, 'utf8')) as Configuration
  const changed = { ...(given as Configuration), name, cloud, key, adminKey }
  check(changed, file, environment)
  return JSON.stringify(changed, null, 2)
}

/** Paths in the file begin at its folder. */
function check(read: unknown, file: string, environment: Environment): Settings {
  if (!isRecord(read) || typeof read.name !== 'string' || !read.cloud)
    throw new Error(`${file} must be a record in JSON with "name" and "cloud"`)
  const configuration = read as unknown as Configuration
  const { databases = {}, addresses = [] } = configuration
  const key = environment.CONNECTOR_KEY || configuration.key
  if (!key)
    throw new Error(
      `Neither the setting CONNECTOR_KEY nor "key" in ${file} has the key that the cloud knows for this connector`,
    )
  for (const address of cloudsOf(configuration)) mustBeSafe(address)
  for (const address of addresses)
    if (!URL.canParse(address)) throw new Error(`This is no address that could be asked: ${address}`)
  for (const [name, { kind }] of Object.entries(databases))
    if (!DATABASE_KINDS.includes(kind))
      throw new Error(`The kind of the database ${name} must be one of these: ${DATABASE_KINDS.join(', ')}`)
  const from = (path: string): string => resolve(dirname(file), path)
  return {
    ...configuration,
    key,
    folders: mapped(configuration.folders, (folder) => ({ ...folder, path: from(folder.path) })),
    plugins: mapped(configuration.plugins, (plugin) =>
      plugin.module ? { ...plugin, module: from(plugin.module) } : plugin,
    ),
  }
}

export function cloudsOf({ cloud }: Configuration): readonly string[] {
  return typeof cloud === 'string' ? [cloud] : cloud
}

function mustBeSafe(address: string): void {
  if (!URL.canParse(address) || !isSafeAddress(new URL(address)))
    throw new Error(`The cloud's address must begin with https, so that nobody can listen: ${address}`)
}

function mapped<T>(record: Readonly<Record<string, T>> = {}, change: (value: T) => T): Record<string, T> {
  return Object.fromEntries(Object.entries(record).map(([name, value]) => [name, change(value)]))
}
