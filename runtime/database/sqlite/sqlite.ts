// SQLite, the database of the phone. It runs in the page or, where the device asks for that, in the native shell.

import { Database } from '../database'
import type { DriverConnection } from '../driver'
import type { ImportedIndex, ListOptions } from '../schema/catalogue'
import { SingleScope } from '../transactions/scope'
import { SqliteCompiler } from './compiler'
import { NativeEngine } from './nativeEngine'
import type { SqlitePools } from './pools'
import { SqliteDdl } from './sqliteDdl'

/** "WebSQL" is the engine in the page; with "None" the app has no database on the phone. */
export type DriverType = 'WebSQL' | 'Native' | 'None'

export abstract class SQLite extends Database {
  protected abstract readonly pools: SqlitePools

  override readonly compiler = new SqliteCompiler(this)
  protected override readonly scope = new SingleScope()
  protected override readonly ddl = new SqliteDdl(this.compiler)
  private chosenDriver: DriverType = 'WebSQL'

  /** Only a native shell has an engine of its own, and on some devices nothing else keeps the data. */
  get driver(): DriverType {
    if (this.chosenDriver === 'None') return 'None'
    const device = this.app?.device
    if (!device?.isInsideShell()) return 'WebSQL'
    return device.webview === 'WK' ? 'Native' : this.chosenDriver
  }

  set driver(driver: DriverType) {
    this.chosenDriver = driver
  }

  /** Keeps other tabs out: they take turns for a database with that name, to which nobody ever writes. */
  override async exclusively<T>(name: string, routine: (isHeld: () => boolean) => Promise<T>): Promise<T> {
    const connection = await this.openNamed(`${this.schema.name} ${name}`)
    try {
      await connection.begin()
      try {
        return await routine(() => true)
      } finally {
        await connection.rollback()
      }
    } finally {
      connection.release()
    }
  }

  protected override connect(): Promise<DriverConnection> {
    return this.openNamed(this.schema.name)
  }

  private openNamed(name: string): Promise<DriverConnection> {
    const native = this.driver === 'Native' ? new NativeEngine(this.app!.device.sqlite) : undefined
    return this.pools.connect(name, native)
  }

  /** Only one transaction writes at a time, whichever tab it is in. No further lock is needed. */
  protected override async takeLock(): Promise<boolean> {
    return true
  }

  protected override listObjectsSQL({ type = 'table', filter, table }: ListOptions): string {
    const conditions = [`type = '${type}'`]
    if (filter !== undefined) conditions.push(`name = ${this.compiler.quoteText(filter)}`)
    else {
      if (table !== undefined) conditions.push(`tbl_name = ${this.compiler.quoteText(table)}`)
      // Tables of the engine, and of the platforms that it runs on, don't belong to the app.
      for (const prefix of ['sqlite_', '__WebKit', 'android_']) conditions.push(`name not like '${prefix}%'`)
    }
    return `select name from sqlite_master where ${conditions.join(' and ')} order by name`
  }

  protected override async importTableFields(): Promise<[]> {
    return []
  }

  protected override async importTableFKs(): Promise<[]> {
    return []
  }

  protected override async importTableIndexes(table: string): Promise<ImportedIndex[]> {
    return (await this.listObjects({ type: 'index', table })).map((name) => ({ name }))
  }
}

/** Binds the class to its databases. The entry module of the phone's page calls it. */
export function sqliteClass(pools: SqlitePools) {
  return class extends SQLite {
    protected override readonly pools = pools
  }
}
