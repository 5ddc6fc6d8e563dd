// Runs statements and reads their results. An instance takes a connection from its driver when it has something to run
// and gives it back as soon as nothing runs any more.

import type { DataType } from '../values/convert'
import { mustLog } from '../errors/exceptions'
import type { Session } from '../session/session'
import { tellTest } from '../session/tests'
import { limitAndOffset } from './sql/compiler'
import type { Compiler } from './sql/compiler'
import { ConnectionShare } from './connectionShare'
import type { DriverConnection, ResultColumn, Row, StatementResult } from './driver'
import type { QueryObject } from './query'
import { createRowReader, guessColumns } from './rows'
import type { ColumnDefinition, RowReader, RowSchema, ValueConverter } from './rows'
import type { DataModelSchema } from './schema/definition'
import type { SqlLog } from './sqlLog'
import { NO_SCHEMA } from './sql/sqlValues'
import { withoutValues } from '../trace/withoutValues'
import { StatementError } from './statementError'

export interface OffsetPage {
  /** A compiled select with its parameters. Some databases keep its order only when it has a limit of its own. */
  readonly sql: string
  readonly parameters?: readonly unknown[]
  /** The number of rows on the page, and of rows before it. */
  readonly limit: number
  readonly offset: number
}

export abstract class Execution implements ValueConverter {
  /** Writes statements in the way of the dialect, and knows the names of the definition. */
  abstract readonly compiler: Compiler

  schema: DataModelSchema = NO_SCHEMA

  /** Statements that overlap share their connection. */
  private readonly connection = new ConnectionShare(() => this.openToShare(), this.longestShare)
  private log: SqlLog | undefined
  private readonly readers = new WeakMap<StatementResult, { schema: RowSchema; read: RowReader }>()

  /** `app`: the session that the instance belongs to; tools work without one. */
  constructor(readonly app?: Session) {}

  /** The compiler's operations that data maps and documents use. */
  quote(name: string): string {
    return this.compiler.quote(name)
  }

  toSql(value: unknown, dataType?: DataType, maxLength?: number, scale?: number): string {
    return this.compiler.toSql(value, dataType, maxLength, scale)
  }

  convertValue(value: unknown, dataType?: DataType, _column?: ResultColumn): unknown {
    return this.compiler.convertValue(value, dataType)
  }

  createSqlStatement(query: QueryObject, parameters: unknown[]): string {
    return this.compiler.createSqlStatement(query, parameters)
  }

  /** Milliseconds for which statements that overlap go on with one connection. Some databases have no other one. */
  protected get longestShare(): number {
    return Infinity
  }

  /** A connection of the driver, as a rule from its pool. */
  protected abstract connect(): Promise<DriverConnection>

  /** The connection for statements outside of transactions. */
  protected openToShare(): Promise<DriverConnection> {
    return this.openForUse()
  }

  /** Notes what the connection does, if somebody wants to know. */
  protected async openForUse(): Promise<DriverConnection> {
    if (this.app?.application.params.logSql !== 'true') return this.connect()
    const { SqlLog: Log } = await import('./sqlLog')
    this.log ??= new Log(this.app, this.schema.name)
    return this.log.open(() => this.connect())
  }

  /** `readOnly`: the statement only reads. `parameters`: as `createSqlStatement` has filled them. */
  async executeSQL(
    sql: string,
    readOnly: boolean,
    parameters: readonly unknown[] = [],
  ): Promise<StatementResult> {
    const start = Date.now()
    const tellRows = this.app?.dttobj.addStatement(this.schema.name, sql)
    try {
      const result = await this.keepingPlaces(() =>
        this.useConnection(readOnly, (connection) => connection.query(sql, parameters, readOnly)),
      )
      result.times ??= { qry: Date.now() - start }
      tellRows?.(result.rows.length)
      return result
    } catch (thrown) {
      throw this.failure(thrown, sql, parameters)
    }
  }

  /** Reads one page of a select that can't get another limit. */
  queryOffsetPaging({ sql, parameters, limit, offset }: OffsetPage): Promise<StatementResult> {
    const { limits = limitAndOffset } = this.compiler.dialect
    const { last = [] } = limits({
      top: String(limit),
      offset: String(offset),
      isOrdered: false,
      isUnion: false,
      isDistinct: false,
    })
    return this.executeSQL(`select * from (${sql}) A ${last.join(' ')}`, true, parameters)
  }

  /** The number of rows that a compiled select would give. */
  async countRows(sql: string, parameters?: readonly unknown[]): Promise<number> {
    const { rows } = await this.executeSQL(`select count(*) as count from (${sql}) a`, true, parameters)
    // Some databases give the name in capitals.
    return Number(Object.values(rows[0] ?? {})[0])
  }

  getRowCount(result: StatementResult): number {
    return result.rows.length
  }

  /** A row as the database gave it. With a schema it has exactly the schema's columns, in their types. */
  getRow(result: StatementResult, position: number, schema?: RowSchema): Row {
    const row = result.rows[position]!
    return schema ? this.rowReader(result, schema)(row) : row
  }

  getRows(result: StatementResult, schema?: RowSchema): readonly Row[] {
    return schema ? result.rows.map(this.rowReader(result, schema)) : result.rows
  }

  getColumnsDefByResult(result: StatementResult): ColumnDefinition[] {
    return guessColumns(result.rows)
  }

  /** Whether the column's values need no conversion. Drivers whose results describe their columns can tell. */
  isReady(_column: ResultColumn, _dataType?: DataType): boolean {
    return false
  }

  /** Opens the connection ahead of the first statement. */
  openConnection(): Promise<void> {
    return this.connection.open()
  }

  /** Gives back a connection that nothing uses. */
  closeConnection(): Promise<void> {
    return this.connection.close()
  }

  /**
   * Whoever waits for the database keeps his place among the phones that are served. Otherwise hundreds would soon wait for its
   * few connections, and everybody else behind them.
   */
  protected keepingPlaces<T>(work: () => Promise<T>): Promise<T> {
    return this.app ? this.app.application.places.keeping(this.app, work) : work()
  }

  /** The connection for one statement. */
  protected useConnection<T>(
    _readOnly: boolean,
    use: (connection: DriverConnection) => Promise<T>,
  ): Promise<T> {
    return this.connection.use(use)
  }

  /** Reports a failed statement and gives the error that its caller gets. */
  protected failure(thrown: unknown, sql: string, parameters: readonly unknown[] = []): Error {
    if (thrown instanceof StatementError) return thrown
    const dataModel = this.schema.name
    const error = new StatementError(
      thrown,
      { offendingCommand: sql, parameters, dataModel },
      this.compiler.dialect.failures,
    )
    if (!this.app) return error
    const { application, dttobj } = this.app
    if (!application.isOffline() && mustLog(error)) {
      const data = { database: dataModel, sql: withoutValues(sql) }
      application.log('ERROR', `Error while executing query: ${error.message}`, 'Database.executeSQL', data)
    }
    dttobj.addException('', error)
    tellTest(this.app, error)
    return error
  }

  /** Rows are often asked for one by one, so the reader of the last result is kept. */
  private rowReader(result: StatementResult, schema: RowSchema): RowReader {
    const known = this.readers.get(result)
    if (known?.schema === schema) return known.read
    const read = createRowReader(result, schema, this)
    this.readers.set(result, { schema, read })
    return read
  }
}
