// SQLite in the page. The databases are in memory, and their bytes are stored at each commit. Other tabs of the app do
// the same, so tabs take turns to write, and each begins with the bytes that were stored last.

import type { Database, SqlJsConfig, SqlJsStatic, SqlValue } from 'sql.js'
import type { SqliteDatabase, SqliteResult } from './engine'

export interface DatabaseStorage {
  /** Waits for this tab's turn to write. The function that comes back ends it. */
  takeTurn(name: string): Promise<() => void>
  /** The number of the stored version; 0 when nothing is stored. */
  version(name: string): Promise<number>
  read(name: string): Promise<StoredDatabase>
  /**
   * Stores the version that follows `previous` and gives its number. Fails when another tab has stored one in between.
   */
  write(name: string, bytes: Uint8Array, previous: number): Promise<number>
}

export interface StoredDatabase {
  readonly version: number
  readonly bytes: Uint8Array | null
}

/** The whole file is copied at each commit. With smaller pages that takes three times as long. */
const NEW_DATABASE = 'pragma page_size = 4096'
/**
 * Lets a table be replaced by a new one without a change in the rows and references of others. Of what was deleted
 * nothing is left in the file.
 */
const CONNECTION = 'pragma foreign_keys = off; pragma legacy_alter_table = on; pragma secure_delete = on'

/** Marks a database in memory that must be read again. */
const NOT_READ = -1

export class SqlJsEngine {
  private library: Promise<SqlJsStatic> | undefined
  private readonly databases = new Map<string, SqlJsDatabase>()

  /** Without a storage the databases are lost with the engine. */
  constructor(
    private readonly initSqlJs: (config: SqlJsConfig) => Promise<SqlJsStatic>,
    private readonly storage: DatabaseStorage | null = null,
  ) {}

  async open(name: string): Promise<SqliteDatabase> {
    // Only the engine's own functions are used, because a native shell has no others.
    this.library ??= this.initSqlJs({ useOldExtensionFunctions: false })
    const library = await this.library.catch((error: unknown) => {
      // The page may have been offline. The next statement tries again.
      this.library = undefined
      throw error
    })
    let database = this.databases.get(name)
    if (!database) this.databases.set(name, (database = new SqlJsDatabase(name, library, this.storage)))
    return database
  }
}

/** One database, shared by all connections of the page. */
class SqlJsDatabase implements SqliteDatabase {
  private database: Database | undefined
  private version = NOT_READ
  /** Set while a transaction is open: lets the next tab write. */
  private endTurn: (() => void) | undefined
  /** Whether the open transaction has written anything. */
  private hasWritten = false

  constructor(
    private readonly name: string,
    private readonly library: SqlJsStatic,
    private readonly storage: DatabaseStorage | null,
  ) {}

  async query(sql: string, parameters: readonly unknown[], readOnly: boolean): Promise<SqliteResult> {
    if (this.endTurn) {
      this.hasWritten ||= !readOnly
      return this.run(sql, parameters)
    }
    if (readOnly) {
      await this.refresh()
      return this.run(sql, parameters)
    }
    await this.begin()
    try {
      const result = this.run(sql, parameters)
      this.hasWritten = true
      await this.commit()
      return result
    } catch (error) {
      await this.rollback()
      throw error
    }
  }

  async begin(): Promise<void> {
    const endTurn = this.storage ? await this.storage.takeTurn(this.name) : () => {}
    try {
      await this.refresh()
      this.run('begin')
      this.hasWritten = false
      this.endTurn = endTurn
    } catch (error) {
      endTurn()
      throw error
    }
  }

  /** After a failure the transaction still has to be rolled back. */
  async commit(): Promise<void> {
    this.run('commit')
    try {
      if (this.storage && this.hasWritten)
        this.version = await this.storage.write(this.name, this.database!.export(), this.version)
    } catch (error) {
      // The changes in memory were never stored. The next statement reads the stored version again.
      this.version = NOT_READ
      throw error
    }
    this.finish()
  }

  async rollback(): Promise<void> {
    if (!this.endTurn) return
    try {
      this.run('rollback')
    } catch (error) {
      // The engine rolls back by itself after a grave error. A commit that couldn't be stored has ended the
      // transaction, too.
      if (!String(error).includes('no transaction is active')) throw error
    } finally {
      this.finish()
    }
  }

  async close(): Promise<void> {}

  private finish(): void {
    this.endTurn?.()
    this.endTurn = undefined
  }

  /** Reads what another tab has stored. */
  private async refresh(): Promise<void> {
    if (this.database && (!this.storage || (await this.storage.version(this.name)) === this.version)) return
    const stored = (await this.storage?.read(this.name)) ?? { version: 0, bytes: null }
    // While this call waited, another one may have read the same version, or begun to write.
    if (this.endTurn || this.version === stored.version) return
    this.database?.close()
    this.database = new this.library.Database(stored.bytes)
    this.version = stored.version
    this.database.run(stored.bytes ? CONNECTION : `${NEW_DATABASE}; ${CONNECTION}`)
  }

  private run(sql: string, parameters: readonly unknown[] = []): SqliteResult {
    const database = this.database!
    const statement = database.prepare(sql, [...parameters] as SqlValue[])
    try {
      const rows: Record<string, unknown>[] = []
      while (statement.step()) rows.push(statement.getAsObject())
      return {
        rows,
        affectedRows: database.getRowsModified(),
        insertId: isInsert(sql)
          ? Number(database.exec('select last_insert_rowid()')[0]!.values[0]![0])
          : undefined,
      }
    } finally {
      statement.free()
    }
  }
}

function isInsert(sql: string): boolean {
  return /^\s*insert/i.test(sql)
}
