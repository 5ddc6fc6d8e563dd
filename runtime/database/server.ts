// A database on a server, whatever its kind: where it is, and the connections that its instances share.

import { blockOf } from '../../common/networks'
import type { Application } from '../application/application'
import { NamedPlaces } from '../../common/workPlaces'
import { inTime } from './clientPools'
import { Database } from './database'
import type { DriverConnection } from './driver'
import { NamedLocks } from './namedLocks'
import type { LockStatements } from './namedLocks'
import { CallChainScope } from './postgres/callChainScope'
import { RemoteDatabase } from './remote'
import type { Unit } from './transactions/unit'

type Log = Pick<Application, 'log'>

/** Each set of options has its own connections. */
export interface ServerPools<Options> {
  connect(options: Options, log?: Log): Promise<DriverConnection>
  getLocks(options: Options, log?: Log): NamedLocks
  readonly lockStatements: LockStatements
}

/** In milliseconds. All sessions of a process share few connections. */
const LONGEST_SHARE = 100

/** The connections that networks use outside of transactions. */
const places = new WeakMap<object, NamedPlaces>()

export abstract class ServerDatabase<Options extends object> extends Database {
  /** Shared by all instances that connect in the same way. */
  protected abstract readonly pools: ServerPools<Options>

  /** The most connections that one process opens. */
  maxConnections = this.app?.application.databaseLimits?.connections ?? 100
  /** Milliseconds that a statement waits for a free connection. */
  connectionTimeout = 30_000
  /** Milliseconds that a statement may take; 0 for no limit. */
  statementTime = this.app?.application.databaseLimits?.statementTime ?? 300_000
  protected override readonly scope = new CallChainScope<Unit>()
  protected options: Options | undefined
  private remote: RemoteDatabase | undefined

  /** A connection text, or options of the client library. Without them the hosting process says where to connect. */
  setOptions(options: string | Options): void {
    this.options = typeof options === 'string' ? this.readAddress(options) : options
  }

  override setRemoteConnector(name: string, key?: string): void {
    this.remote = new RemoteDatabase(name, key)
  }

  override async ping(): Promise<void> {
    await this.findRemote()?.ping(this.app!.application)
  }

  /** Name of the cloud connector behind which the database is, and the database's name there. */
  get remoteConnector(): string | undefined {
    return this.findRemote()?.name
  }

  /** Name of the database on the server. */
  getDBName(): string {
    const prefix = this.app?.application.username
    return prefix ? `${prefix}-${this.schema.name}` : this.schema.name
  }

  override async exclusively<T>(name: string, routine: (isHeld: () => boolean) => Promise<T>): Promise<T> {
    if (this.isInTransaction()) throw new Error(`The lock "${name}" would keep a transaction waiting`)
    const locks = this.remoteConnector
      ? new NamedLocks(() => this.connect(), this.pools.lockStatements)
      : this.pools.getLocks(this.poolOptions(), this.app?.application)
    return locks.run(name, routine)
  }

  protected override async takeLock(name: string, mayWait: boolean): Promise<boolean> {
    const { takeInside, tryInside } = this.pools.lockStatements
    const { rows } = await this.executeSQL(mayWait ? takeInside : tryInside, true, [name])
    return Boolean(rows[0]?.taken)
  }

  override apart(): this {
    const other = super.apart()
    other.options = this.options
    other.remote = this.remote
    other.compiler.timeZone = this.compiler.timeZone
    return other
  }

  /**
   * A connection for a cloud connector, whose statements come from elsewhere. Whoever opens it must release it. `log`: gets
   * the reason when the database can't be reached.
   */
  openApart(log: Log): Promise<DriverConnection> {
    return this.pools.connect(this.poolOptions(), log)
  }

  protected override get longestShare(): number {
    return LONGEST_SHARE
  }

  /**
   * Nobody knows whether a network is one person with hundreds of phones or all customers of a phone company. So it has most
   * connections, but never all of them. Transactions don't wait here: they may hold what others wait for.
   */
  protected override openToShare(): Promise<DriverConnection> {
    const address = this.app?.device.ipAddress
    if (!address || this.findRemote()) return this.openForUse()
    const { pools, maxConnections, connectionTimeout } = this
    const ofNetworks = places.get(pools) ?? new NamedPlaces()
    places.set(pools, ofNetworks)
    const network = `${this.getDBName()} ${blockOf(address)}`
    const { turn, leave } = ofNetworks.enter(network, Math.max(1, maxConnections - 1))
    // The pool has a limit of its own. Another one for each statement would take more time than all the rest here.
    if (!turn) return this.openUntil(leave)
    const opening = turn.then(() => this.openUntil(leave))
    return connectionTimeout ? inTime(opening, connectionTimeout, (late) => late.release()) : opening
  }

  /** `ended`: told when the connection has been given back, or hasn't come. */
  private async openUntil(ended: () => void): Promise<DriverConnection> {
    try {
      const connection = await this.openForUse()
      const release = connection.release.bind(connection)
      return Object.assign(connection, { release: () => (release(), ended()) })
    } catch (error) {
      ended()
      throw error
    }
  }

  protected override async connect(): Promise<DriverConnection> {
    const remote = this.findRemote()
    if (!remote) return this.pools.connect(this.poolOptions(), this.app?.application)
    this.mustNotServeVisitors()
    return remote.connect(this.app!.application)
  }

  /** The client library's options for a connection text. */
  protected abstract readAddress(text: string): Options

  /** The client library's names for the limits above. */
  protected abstract limitOptions(): Partial<Options>

  protected poolOptions(): Options {
    this.mustNotServeVisitors()
    return { ...this.limitOptions(), ...(this.options ?? this.hostOptions()) }
  }

  private mustNotServeVisitors(): void {
    if (this.app?.servesVisitor)
      throw new Error(
        'Visitors reach the data of the cloud through documents alone, and only with their rights. ' +
          'Their session has to join the cloud first, as joinCloud does it',
      )
  }

  /** All objects of a session that stand for the same database follow the first of them. */
  private findRemote(): RemoteDatabase | undefined {
    const first = this.app?.defaultInstance.get(this.schema.name)
    return this.remote ?? (first instanceof ServerDatabase ? first.remote : undefined)
  }

  private hostOptions(): Options {
    if (!this.app) throw new Error(`Nothing says where the database ${this.schema.name} is`)
    const { defaultConString, remoteDBurls } = this.app.application
    const name = this.getDBName()
    return this.readAddress(remoteDBurls[name] ?? addressBelow(defaultConString, name))
  }
}

/** The base may have options, and the beginning of all names. */
function addressBelow(base: string, name: string): string {
  if (!base.includes('://')) return `${base}/${name}`
  const address = new URL(base)
  address.pathname = `${address.pathname || '/'}${encodeURIComponent(name)}`
  return address.href
}
