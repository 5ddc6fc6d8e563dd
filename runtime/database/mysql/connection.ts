// Connections to a MySQL or MariaDB server.

import type { FieldPacket, Pool, PoolConnection, PoolOptions, ResultSetHeader } from 'mysql2/promise'
import { ClientPools, inTime } from '../clientPools'
import type { Client } from '../clientPools'
import type { DriverConnection, Row, StatementResult } from '../driver'
import { UnknownOutcomeError } from '../statementError'
import { withAllLetters } from './anyLetters'

export interface MysqlOptions extends PoolOptions {
  /** Milliseconds that a caller waits for a connection, and that a statement may take. */
  readonly acquireTimeout?: number
  readonly statementTime?: number
  /** The server tells the time of its own zone, as its columns without a zone may hold it, and not that of UTC. */
  readonly ownTime?: boolean
}

/** Texts, names and points in time as the standard has them, whatever the server's own settings are. */
const SESSION = `names utf8mb4, sql_mode = 'ANSI_QUOTES,NO_BACKSLASH_ESCAPES,\
STRICT_ALL_TABLES,NO_ENGINE_SUBSTITUTION,ERROR_FOR_DIVISION_BY_ZERO,NO_ZERO_DATE,NO_ZERO_IN_DATE'`
/** Otherwise whoever has waited for a lock would still read what was there when his transaction began. */
const ISOLATION = 'set session transaction isolation level read committed'

/** All databases of a server share the names of its locks. `kind`: keeps those around transactions from those inside. */
const lockName = (kind: string): string => `sha2(concat(database(), ' ${kind} ', ?), 256)`

/** Seconds that a transaction waits for a lock. */
const PATIENCE = 60
/** Milliseconds that the answer to an ended statement may take to arrive. */
const ANSWER_TIME = 10_000
const IDLE_TIME = 30_000
/** Hardly any text comes twice, and all programs on a server share its 16,382 prepared statements. */
const MOST_PREPARED = 50
/** Codes of a server that closes the connection: it shuts down, or somebody has ended the connection. */
const LAST_WORDS: ReadonlySet<number> = new Set([1053, 1927, 4031])
/** Codes after which nothing is left of a transaction: a deadlock, too many locks, and on some servers a long wait for one. */
const UNDOING: ReadonlySet<number> = new Set([1205, 1206, 1213])
/** The server's code of a column's type. */
const BIT = 16
/** MariaDB's code for many reasons, and the one that says more. */
const NOT_CREATED = 1005
const HAS_TWIN = 'errno: 121'

export class MysqlPools extends ClientPools<MysqlOptions, Pool> {
  override readonly lockStatements = {
    takeInside: `select get_lock(${lockName('inside')}, ${PATIENCE}) as taken`,
    tryInside: `select get_lock(${lockName('inside')}, 0) as taken`,
    take: `select get_lock(${lockName('around')}, 0) as taken`,
    free: `select release_lock(${lockName('around')})`,
  }

  constructor() {
    super('mysql2', loadClient)
  }

  protected override forLocks(options: MysqlOptions): MysqlOptions {
    return { ...options, connectionLimit: 1 }
  }
}

async function loadClient(): Promise<Client<MysqlOptions, Pool>> {
  const { createPool } = await import('mysql2/promise')
  return {
    async open(given) {
      const { acquireTimeout: _, statementTime = 0, ownTime = false, ...options } = given
      const pool = createPool({
        ...options,
        timezone: 'Z',
        dateStrings: ['DATE'],
        jsonStrings: true,
        // What JavaScript would round stays a text, so that a column of texts has all digits.
        supportBigNumbers: true,
        maxPreparedStatements: MOST_PREPARED,
        idleTimeout: IDLE_TIME,
        // The client looks for idle connections only when it may keep fewer than it may open.
        maxIdle: Math.max(1, (options.connectionLimit ?? 1) - 1),
      })
      // Each server skips the other's setting. MySQL limits only selects by itself.
      const limits = `/*M! , max_statement_time = ${statementTime / 1000} */ /*!50708 , max_execution_time = ${statementTime} */`
      const zone = `set time_zone = '${ownTime ? 'SYSTEM' : '+00:00'}'`
      pool.pool.on('connection', (connection) => {
        for (const settings of [`${zone}, ${SESSION} ${limits}`, ISOLATION])
          // With other settings it would read texts and times wrongly.
          connection.query(settings, (error) => error && connection.destroy())
      })
      return pool
    },
    async take(pool, { acquireTimeout = 0, statementTime = 0 }) {
      const taking = pool.getConnection()
      const client = acquireTimeout
        ? await inTime(taking, acquireTimeout, (late) => late.release())
        : await taking
      return new MysqlConnection(client, statementTime && statementTime + ANSWER_TIME)
    },
    close: (pool) => pool.end(),
  }
}

interface ClientError extends Error {
  readonly errno?: number
  readonly code?: string
  readonly fatal?: boolean
}

class MysqlConnection implements DriverConnection {
  usable = true
  private isOpen = false
  /** The server would store each further statement by itself. */
  private isUndone = false

  /** `timeout`: milliseconds after which the client stops waiting for an answer. */
  constructor(
    private readonly client: PoolConnection,
    private readonly timeout: number,
  ) {}

  async query(sql: string, parameters: readonly unknown[]): Promise<StatementResult> {
    if (!this.usable) throw new Error('The connection to the database is lost')
    if (this.isUndone) throw new Error('The database has undone the transaction')
    const statement = { sql, values: parameters as string[], ...(this.timeout && { timeout: this.timeout }) }
    try {
      const [answer, fields] = (await (parameters.length > 0
        ? this.client.execute(statement)
        : this.client.query(statement))) as [Row[] | ResultSetHeader, FieldPacket[]]
      if (Array.isArray(answer))
        return {
          rows: withNumbers(answer, fields),
          affectedRows: 0,
          columns: fields.map(({ name }) => ({ name })),
        }
      return { rows: [], affectedRows: answer.affectedRows, insertId: answer.insertId || undefined }
    } catch (error) {
      const { errno = 0, fatal, code, message } = error as ClientError
      const other = withAllLetters(sql, parameters, errno)
      if (other !== undefined) return this.query(other, parameters)
      // Without an answer from the server nobody knows whether the statement still runs. Errors of the system are negative.
      const isAnswer = errno > 0 && !fatal && !LAST_WORDS.has(errno)
      if (!isAnswer) this.usable = false
      this.isUndone = this.isOpen && UNDOING.has(errno)
      throw isAnswer ? Object.assign(error as Error, { code: codeOf(code, errno, message) }) : error
    }
  }

  async begin(): Promise<void> {
    await this.query('begin', [])
    this.isOpen = true
  }

  async commit(): Promise<void> {
    if (!this.usable) throw new Error('The connection to the database is lost')
    try {
      await this.query('commit', [])
    } catch (error) {
      throw this.usable ? error : new UnknownOutcomeError(error)
    }
    await this.end()
  }

  async rollback(): Promise<void> {
    this.isUndone = false
    await this.query('rollback', [])
    await this.end()
  }

  release(): void {
    // Nobody else may get a connection whose transaction is still open.
    if (this.usable && !this.isOpen) this.client.release()
    else this.client.destroy()
  }

  /** Locks belong to the connection, and would outlive the transaction that has taken them. */
  private async end(): Promise<void> {
    this.isOpen = false
    await this.query('do release_all_locks()', []).catch(() => (this.usable = false))
  }
}

/** A single bit means yes or no, as a small number does. The client gives it as a byte. */
function withNumbers(rows: readonly Row[], fields: readonly FieldPacket[]): readonly Row[] {
  const bits = fields.filter(({ columnType, columnLength }) => columnType === BIT && columnLength === 1)
  for (const row of rows)
    for (const { name } of bits) if (row[name] instanceof Uint8Array) row[name] = row[name][0]
  return rows
}

/** The client knows no names for MariaDB's own codes. */
function codeOf(code: string | undefined, errno: number, message: string): string {
  if (errno === NOT_CREATED && message.includes(HAS_TWIN)) return 'ER_FK_DUP_NAME'
  return code ?? `ER_${errno}`
}
