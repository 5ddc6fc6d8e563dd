// Asks a company's directory who somebody is, and to which groups he belongs. Only the cloud can.

import { optionalPackage } from '../errors/optionalPackage'
import { RemotePlugin } from './cloudConnectors'
import type { Session } from '../session/session'

/** For each operation whether names that come first for the caller stand behind the options for the client. */
const OPTIONS_FIRST = {
  authenticate: false,
  find: false,
  findUsers: false,
  findGroups: false,
  getRootDSE: false,
  findDeletedObjects: false,
  isUserMemberOf: true,
  findUser: true,
  findGroup: true,
  groupExists: true,
  userExists: true,
  getGroupMembershipForGroup: true,
  getGroupMembershipForUser: true,
  getUsersForGroup: true,
}

type Operation = keyof typeof OPTIONS_FIRST

export const DIRECTORY_OPERATIONS = Object.keys(OPTIONS_FIRST) as Operation[]

/** Milliseconds for an answer of the directory. */
const TIME_LIMIT = 30_000

type Answer = (error: unknown, result: unknown) => void
type Client = Record<Operation, (...given: unknown[]) => void>

interface DirectoryConfig {
  /** A connector's name, "://" and a plugin's name. The plugin asks the directory, which only its machine reaches. */
  readonly cc?: string
  /** The connector's key, if it isn't the one of the cloud's settings. */
  readonly APIKey?: string
  readonly [name: string]: unknown
}

export class ActiveDirectory {
  private readonly plugin: RemotePlugin | undefined
  private readonly directory: Directory

  /** `config`: address, base and reader's login, as the package `activedirectory2` takes them, or a cloud connector. */
  constructor(app: Session, config: DirectoryConfig) {
    if (app.application.isOffline())
      throw new Error('Cannot create App.ActiveDirectory instance in offline mode')
    this.plugin = config.cc ? new RemotePlugin(app, config.cc, config.APIKey) : undefined
    this.directory = new Directory(config)
  }

  /**
   * `given`: first the names, then the options. `exec('isUserMemberOf', 'ada', 'cooks')` tells whether she is one.
   */
  exec(operation: Operation, ...given: readonly unknown[]): Promise<unknown> {
    return this.plugin
      ? this.plugin.callMethod('ActiveDirectory', operation, ...given)
      : this.directory.exec(operation, ...given)
  }
}

/** A directory that this machine reaches. */
export class Directory {
  private client: Promise<Client> | undefined

  constructor(private readonly config: Readonly<Record<string, unknown>>) {}

  async exec(operation: Operation, ...given: readonly unknown[]): Promise<unknown> {
    this.client ??= openClient(this.config)
    const client = await this.client
    const names = given.filter((argument) => typeof argument === 'string')
    const options = given.find((argument) => typeof argument === 'object') ?? {}
    const args = OPTIONS_FIRST[operation]
      ? [options, ...names.map(escapeName)]
      : operation === 'find' && given.length === 0
        ? [options]
        : given
    return new Promise((done, failed) => {
      const timer = setTimeout(() => failed(new Error("The directory doesn't answer")), TIME_LIMIT)
      const answer: Answer = (error, result) => {
        clearTimeout(timer)
        if (error) failed(error)
        else done(result)
      }
      client[operation](...args, answer)
    })
  }
}

async function openClient(config: Readonly<Record<string, unknown>>): Promise<Client> {
  const name: string = 'activedirectory2'
  const load = () => import(name) as Promise<{ readonly default: new (config: unknown) => Client }>
  const loaded = await optionalPackage(load, name, 'Asking a directory')
  return new loaded.default({ connectTimeout: TIME_LIMIT, timeout: TIME_LIMIT, ...config })
}

/** The client writes names into its search as they are. It only escapes those that are whole paths ("CN=…"). */
function escapeName(name: string): string {
  if (/^(CN|OU|DC)=/i.test(name)) return name
  return name.replaceAll(/[\\*()\0]/g, (sign) => `\\${sign.charCodeAt(0).toString(16).padStart(2, '0')}`)
}
