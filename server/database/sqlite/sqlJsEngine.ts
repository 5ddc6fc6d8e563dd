// SQLite in the page: databases in memory, whose bytes are stored at each commit. Another tab of the app may store
// its own in between, so writing takes turns among the tabs and begins with what was stored last.

import type { Database, SqlJsConfig, SqlJsStatic, SqlValue } from 'sql.js'
import type { Row, StatementResult } from '../driver'
import type { SqliteConnection, SqliteEngine } from './engine'

export interface DatabaseStorage {
  /** Waits for the turn to write; the result ends it. */
  takeTurn(name: string): Promise<() => void>
  /** Number of the stored version, 0 for none. */
  version(name: string): Promise<number>
  read(name: string): Promise<StoredDatabase>
  /** Stores the version after `previous` and answers its number. Refuses when another one came in between. */
  write(name: string, bytes: Uint8Array, previous: number): Promise<number>
}

export interface StoredDatabase {
  readonly version: number
  readonly bytes: Uint8Array | null
}

/** Small pages, because the whole file is stored at each commit and most tables are nearly empty. */
const NEW_DATABASE = 'pragma page_size = 1024'
/** So that a table can make room for its successor without touching the rows and references of others. */
const CONNECTION = 'pragma foreign_keys = off; pragma legacy_alter_table = on'

/** Version of a database in memory that has to be read anew. */
const NOT_READ = -1

export class SqlJsEngine implements SqliteEngine {
  private library: Promise<SqlJsStatic> | undefined
  private readonly databases = new Map<string, SqlJsDatabase>()

  /** Without a storage the databases live as long as the engine. */
  constructor(
    private readonly initSqlJs: (config: SqlJsConfig) => Promise<SqlJsStatic>,
    private readonly storage: DatabaseStorage | null = null,
  ) {}

  async open(name: string): Promise<SqliteConnection> {
    // The engine's own functions, as everywhere else.
    this.library ??= this.initSqlJs({ useOldExtensionFunctions: false })
    const library = await this.library.catch((error: unknown) => {
      // The next statement tries again: the page may have been without a network.
      this.library = undefined
      throw error
    })
    let database = this.databases.get(name)
    if (!database) this.databases.set(name, (database = new SqlJsDatabase(name, library, this.storage)))
    return database
  }
}

/** One database, shared by all connections of the page. */
class SqlJsDatabase implements SqliteConnection {
  private database: Database | undefined
  private version = NOT_READ
  /** Set while a transaction is open: lets the next tab write. */
  private endTurn: (() => void) | undefined

  constructor(
    private readonly name: string,
    private readonly library: SqlJsStatic,
    private readonly storage: DatabaseStorage | null,
  ) {}

  async query(sql: string, parameters: readonly unknown[], readOnly: boolean): Promise<StatementResult> {
    if (this.endTurn) return this.run(sql, parameters)
    if (readOnly) {
      await this.refresh()
      return this.run(sql, parameters)
    }
    await this.begin()
    try {
      const result = this.run(sql, parameters)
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
      if (this.storage)
        this.version = await this.storage.write(this.name, this.database!.export(), this.version)
    } catch (error) {
      // What is in memory was never stored: the next statement starts from what is.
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
      // After a grave error the engine has rolled back already, and a commit that wasn't stored has ended it.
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

  /** Takes over what another tab stored. */
  private async refresh(): Promise<void> {
    if (this.database && (!this.storage || (await this.storage.version(this.name)) === this.version)) return
    const stored = (await this.storage?.read(this.name)) ?? { version: 0, bytes: null }
    // Somebody else may have read it meanwhile, and even begun to write.
    if (this.endTurn || this.version === stored.version) return
    this.database?.close()
    this.database = new this.library.Database(stored.bytes)
    this.version = stored.version
    this.database.run(stored.bytes ? CONNECTION : `${NEW_DATABASE}; ${CONNECTION}`)
  }

  private run(sql: string, parameters: readonly unknown[] = []): StatementResult {
    const database = this.database!
    const statement = database.prepare(sql, [...parameters] as SqlValue[])
    try {
      const rows: Row[] = []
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
