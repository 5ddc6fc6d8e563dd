// What a phone's database does for whoever asks it.

export interface SqliteResult {
  readonly rows: readonly Record<string, unknown>[]
  /** Rows written. */
  readonly affectedRows: number
  /** The new value of the column that counts by itself. */
  readonly insertId?: number | undefined
}

/** One database, shared by all code that opens it by its name. Only one transaction writes at a time. */
export interface SqliteDatabase {
  query(sql: string, parameters: readonly unknown[], readOnly: boolean): Promise<SqliteResult>
  begin(): Promise<void>
  /** After a failure the transaction still has to be rolled back. */
  commit(): Promise<void>
  rollback(): Promise<void>
  close(): Promise<void>
}
