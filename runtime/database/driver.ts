// What a driver gives the database layer: connections that run statements.

/** A row as the database delivers it, or as the application reads it. */
export type Row = Record<string, unknown>

/** What one statement did. It belongs to that statement alone, however many run at the same time. */
export interface StatementResult {
  readonly rows: readonly Row[]
  /** Rows written. */
  readonly affectedRows: number
  /** The new value of the column that counts by itself. */
  readonly insertId?: number | undefined
  readonly columns?: readonly ResultColumn[]
  times?: ResultTimes
}

export interface ResultColumn {
  readonly name: string
  /** The database's own code of the column's type. */
  readonly typeId?: number
  /** Times without a zone were already read as moments, in the zone of the machine beside the database. */
  readonly holdsMoments?: boolean
}

/** Milliseconds. */
export interface ResultTimes {
  qry: number
  /** Time on the way to a remote database. */
  net?: number
  /** Time until the data map was loaded. */
  tot?: number
}

export interface DriverConnection {
  /** False once the connection is lost. It gets no further statements then. */
  readonly usable: boolean
  query(sql: string, parameters: readonly unknown[], readOnly: boolean): Promise<StatementResult>
  begin(): Promise<void>
  /** Fails when the transaction wasn't stored. */
  commit(): Promise<void>
  /**
   * Takes the lock, runs the statement and commits, all with one message. Not all databases can do that. Gives what the
   * statement returns, or nothing when the commit was stored and its answer got lost.
   */
  commitUnderLock?(lock: string, statement: string): Promise<readonly Row[] | undefined>
  rollback(): Promise<void>
  /** Gives the connection back. With an open transaction or a lost database it is thrown away. */
  release(): void
}
