// What a driver gives the database layer: connections that run statements.

/** A row as the database delivers it, or as the application reads it. */
export type Row = Record<string, unknown>

/** What one statement did. It belongs to that statement alone, however many run at the same time. */
export interface StatementResult {
  readonly rows: readonly Row[]
  /** Rows written. */
  readonly affectedRows: number
  /** Value that an insert has got in its counting column. */
  readonly insertId?: number | undefined
  readonly columns?: readonly ResultColumn[]
  times?: ResultTimes
}

export interface ResultColumn {
  readonly name: string
  /** The database's own code of the column's type. */
  readonly typeId?: number
}

/** Milliseconds. */
export interface ResultTimes {
  qry: number
  /** On the way to a remote database. */
  net?: number
  /** Until the data map was loaded. */
  tot?: number
}

export interface DriverConnection {
  /** False once the way to the database is lost; such a connection gets no further statements. */
  readonly usable: boolean
  query(sql: string, parameters: readonly unknown[], readOnly: boolean): Promise<StatementResult>
  begin(): Promise<void>
  /** Fails when nothing was written for good. */
  commit(): Promise<void>
  rollback(): Promise<void>
  /** Gives the connection back. One with an open transaction or a lost database is thrown away. */
  release(): void
}
