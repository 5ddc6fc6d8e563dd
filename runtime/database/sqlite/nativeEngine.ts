// SQLite in the native shell, reached through the session's device.

import { isRecord } from '../../../common/values'
import type { Row, StatementResult } from '../driver'
import type { SqliteConnection, SqliteEngine } from './engine'

/** The device's plugin; what it answers comes from outside. */
export interface SqlitePlugin {
  /**
   * The id has no known form. It is kept as it came and handed back with the later calls.
   */
  openDatabase(name: string): Promise<unknown>
  query(id: unknown, sql: string, parameters: readonly unknown[]): Promise<unknown>
  closeDatabase(id: unknown): Promise<unknown>
}

export class NativeEngine implements SqliteEngine {
  constructor(private readonly plugin: SqlitePlugin) {}

  async open(name: string): Promise<SqliteConnection> {
    const connection = new NativeConnection(this.plugin, await this.plugin.openDatabase(name))
    // SQLite ignores this setting inside a transaction, so it must be made before the connection
    // is handed out.
    await connection.query('pragma foreign_keys = off')
    // With this, renaming a table leaves the references to it in triggers and views as they were
    // written.
    await connection.query('pragma legacy_alter_table = on')
    return connection
  }
}

class NativeConnection implements SqliteConnection {
  constructor(
    private readonly plugin: SqlitePlugin,
    private readonly id: unknown,
  ) {}

  /**
   * Missing parts of an answer get defaults: no rows, 0 affected rows, and no `insertId` unless it
   * is a number.
   */
  async query(sql: string, parameters: readonly unknown[] = []): Promise<StatementResult> {
    const answer = await this.plugin.query(this.id, sql, parameters)
    // Begin, commit and rollback come through here too, so a commit without a proper answer
    // rejects instead of passing for done.
    if (!isRecord(answer)) throw new Error('The device gave no result')
    const { rows, affectedRows, insertId } = answer
    return {
      rows: Array.isArray(rows) ? (rows as Row[]) : [],
      affectedRows: Number(affectedRows ?? 0),
      insertId: typeof insertId === 'number' ? insertId : undefined,
    }
  }

  async begin(): Promise<void> {
    // The transaction spans several calls to the plugin, held together by the same id.
    await this.query('begin')
  }

  async commit(): Promise<void> {
    await this.query('commit')
  }

  async rollback(): Promise<void> {
    await this.query('rollback')
  }

  async close(): Promise<void> {
    await this.plugin.closeDatabase(this.id)
  }
}
