// What runs the statements of the phone's SQLite databases: the engine in the page itself, or the native shell's.

import type { BindParams } from 'sql.js'

export type SqliteValue = Extract<BindParams, readonly unknown[]>[number]

export interface SqliteResult {
  readonly rows: readonly Readonly<Record<string, SqliteValue>>[]
  readonly affectedRows: number
  /** Number of the row that an insert made. */
  readonly insertId?: number | undefined
}

export interface SqliteConnection {
  query(sql: string, parameters: readonly SqliteValue[], readOnly: boolean): Promise<SqliteResult>
  begin(): Promise<void>
  /** What was written is kept for good when this resolves. */
  commit(): Promise<void>
  rollback(): Promise<void>
  close(): Promise<void>
}

export interface SqliteEngine {
  open(name: string): Promise<SqliteConnection>
}
