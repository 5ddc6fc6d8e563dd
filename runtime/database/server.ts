// A database on a server, whatever its kind: where it is, and the connections that its instances share.

import type { Application } from '../application/application'
import { Database } from './database'
import type { DriverConnection } from './driver'
import { CallChainScope } from './postgres/callChainScope'
import type { NamedLocks } from './postgres/namedLocks'
import type { Unit } from './unit'

type Log = Pick<Application, 'log'>

/** Each set of options has its own connections. */
export interface ServerPools<Options> {
  connect(options: Options, log?: Log): Promise<DriverConnection>
  getLocks(options: Options, log?: Log): NamedLocks
}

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

  /** A connection text, or options of the client library. Without them the hosting process says where to connect. */
  setOptions(options: string | Options): void {
    this.options = typeof options === 'string' ? this.readAddress(options) : options
  }

  /** Name of the database on the server. */
  getDBName(): string {
    const prefix = this.app?.application.username
    return prefix ? `${prefix}-${this.schema.name}` : this.schema.name
  }

  override async exclusively<T>(name: string, routine: (isHeld: () => boolean) => Promise<T>): Promise<T> {
    if (this.isInTransaction()) throw new Error(`The lock "${name}" would keep a transaction waiting`)
    return this.pools.getLocks(this.poolOptions(), this.app?.application).run(name, routine)
  }

  protected override async connect(): Promise<DriverConnection> {
    return this.pools.connect(this.poolOptions(), this.app?.application)
  }

  /** The client library's options for a connection text. */
  protected abstract readAddress(text: string): Options

  /** The client library's names for the limits above. */
  protected abstract limitOptions(): Partial<Options>

  protected poolOptions(): Options {
    if (this.app?.servesVisitor)
      throw new Error(
        'Visitors reach the data of the cloud through documents alone, and only with their rights',
      )
    return { ...this.limitOptions(), ...(this.options ?? this.hostOptions()) }
  }

  private hostOptions(): Options {
    if (!this.app) throw new Error(`Nothing says where the database ${this.schema.name} is`)
    const { defaultConString, remoteDBurls } = this.app.application
    const name = this.getDBName()
    return this.readAddress(remoteDBurls[name] ?? `${defaultConString}/${name}`)
  }
}
