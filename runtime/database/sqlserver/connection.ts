// Connections to an SQL Server.

import type { config, ConnectionPool, Transaction } from 'mssql'
import type * as mssql from 'mssql'
import { ClientPools, unreachable } from '../clientPools'
import type { Client, Log } from '../clientPools'
import type { DriverConnection, Row, StatementResult } from '../driver'
import { UnknownOutcomeError } from '../statementError'

export type SqlServerOptions = config

type Library = typeof mssql

/** Milliseconds that a transaction waits for a lock. */
const PATIENCE = 60_000

/** The codes of a statement that failed, and of one that the server has stopped. All others mean that no answer came. */
const [ANSWERED, STOPPED] = ['EREQUEST', 'ETIMEOUT']

/**
 * The statement that takes a lock to the end of the transaction. The name is its parameter. `kind`: keeps locks around
 * transactions from those inside. `patience`: milliseconds.
 */
const takeLock = (kind: string, patience: number): string => `${nameLock(kind)}
declare @status int;
exec @status = sp_getapplock @Resource = @name, @LockMode = 'Exclusive', @LockOwner = 'Transaction', @LockTimeout = ${patience};
select case when @status < 0 then 0 else 1 end as taken`

const nameLock = (kind: string): string =>
  `declare @name nvarchar(255) = convert(nvarchar(64), hashbytes('SHA2_256', N'${kind} ' + @P1), 2);`

export class SqlServerPools extends ClientPools<SqlServerOptions, ConnectionPool> {
  override readonly lockStatements = {
    takeInside: takeLock('inside', PATIENCE),
    tryInside: takeLock('inside', 0),
    take: takeLock('around', 0),
    free: `${nameLock('around')}\nexec sp_releaseapplock @Resource = @name, @LockOwner = 'Transaction'`,
    needTransaction: true,
  }

  constructor() {
    super('mssql', loadClient)
  }

  protected override forLocks(options: SqlServerOptions): SqlServerOptions {
    return { ...options, pool: { ...options.pool, max: 1 } }
  }
}

async function loadClient(): Promise<Client<SqlServerOptions, ConnectionPool>> {
  const { default: library } = await import('mssql')
  return {
    async open(options) {
      const pool = new library.ConnectionPool({ ...options })
      // An idle connection was lost, and has left the pool already. Whoever needs the server next gets the error.
      pool.on('error', () => undefined)
      return pool.connect()
    },
    take: async (pool, _options, log) => new SqlServerConnection(library, pool, log),
    close: (pool) => pool.close(),
  }
}

/** The pool gives each statement a connection, and each transaction one to its end. */
class SqlServerConnection implements DriverConnection {
  private transaction: Transaction | undefined
  private isLost = false

  constructor(
    private readonly library: Library,
    private readonly pool: ConnectionPool,
    private readonly log: Log | undefined,
  ) {}

  get usable(): boolean {
    return !this.isLost
  }

  async query(sql: string, parameters: readonly unknown[]): Promise<StatementResult> {
    const { Request, VarBinary, MAX } = this.library
    const request = this.transaction ? new Request(this.transaction) : new Request(this.pool)
    for (const [i, value] of parameters.entries()) {
      const name = `P${i + 1}`
      if (value instanceof Uint8Array) request.input(name, VarBinary(MAX), Buffer.from(value))
      else request.input(name, value)
    }
    try {
      const { recordsets, rowsAffected } = await request.query<Record<string, unknown>>(sql)
      const [rows] = recordsets as unknown as Recordset[]
      const [counted] = rows ?? []
      return {
        rows: rows ? this.readable(rows) : [],
        affectedRows: rowsAffected[0] ?? 0,
        insertId: typeof counted?.counter === 'number' ? counted.counter : undefined,
        ...(rows?.columns && { columns: Object.values(rows.columns).toSorted((a, b) => a.index - b.index) }),
      }
    } catch (error) {
      throw this.explain(error as ClientError)
    }
  }

  async begin(): Promise<void> {
    const transaction = new this.library.Transaction(this.pool)
    try {
      await transaction.begin()
    } catch (error) {
      throw this.explain(error as ClientError)
    }
    // The server may end it by itself. Its statements fail then, and nobody may take them for statements without one.
    this.transaction = transaction.on('rollback', (isAborted: boolean) => (this.isLost ||= isAborted))
  }

  async commit(): Promise<void> {
    if (this.isLost) throw new Error('The connection to the database is lost')
    try {
      await this.transaction!.commit()
    } catch (error) {
      this.isLost = true
      throw new UnknownOutcomeError(error)
    }
    this.transaction = undefined
  }

  async rollback(): Promise<void> {
    const ending = this.transaction!.rollback()
    this.transaction = undefined
    // Only this gives the connection back to the pool, unless the client has done so when it was lost.
    await (this.isLost ? ending.catch(() => undefined) : ending)
  }

  release(): void {
    // That of the locks is still open.
    this.transaction?.rollback().catch(() => undefined)
    this.transaction = undefined
  }

  /**
   * Days and times have no zone. As points in time they would get that of whoever reads them. Large numbers come as
   * texts.
   */
  private readable(rows: Recordset): Row[] {
    const { Date: day, Time: time, BigInt: large } = this.library
    const columns = Object.values(rows.columns ?? {}).filter(
      ({ type }) => type === day || type === time || type === large,
    )
    if (columns.length === 0) return [...rows]
    return rows.map((row) => {
      const read = { ...row }
      for (const { name, type } of columns) {
        const value = row[name]
        if (value instanceof Date)
          read[name] = value.toISOString().slice(...(type === day ? [0, 10] : [11, -1]))
        else if (typeof value === 'string') read[name] = Number(value)
      }
      return read
    })
  }

  private explain(error: ClientError): Error {
    const { code, number } = error
    if (code === ANSWERED && number) return Object.assign(error, { code: String(number) })
    this.isLost ||= code !== STOPPED
    // The pool connects only now, when it has no connection left.
    return error instanceof this.library.ConnectionError ? unreachable(error, this.log) : error
  }
}

interface Recordset extends ReadonlyArray<Record<string, unknown>> {
  readonly columns?: Readonly<Record<string, RecordsetColumn>>
}

interface RecordsetColumn {
  readonly index: number
  readonly name: string
  readonly type: unknown
}

interface ClientError extends Error {
  code?: string
  readonly number?: number
}
