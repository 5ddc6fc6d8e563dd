// Connections to an Oracle database.

import { callbackify } from 'node:util'
import type * as oracledb from 'oracledb'
import { ClientPools, inTime } from '../clientPools'
import type { Client } from '../clientPools'
import type { DriverConnection, Row, StatementResult } from '../driver'
import { UnknownOutcomeError } from '../statementError'

export interface OracleOptions extends oracledb.PoolAttributes {
  /** Milliseconds that a caller waits for a connection, and that a statement may take. */
  readonly acquireTimeout?: number
  readonly statementTime?: number
}

export type Library = typeof oracledb

/** Texts of days, moments and numbers have one form, whatever country the server is in. */
const SESSION = `alter session set time_zone = '+00:00' nls_date_format = 'YYYY-MM-DD HH24:MI:SS'
  nls_timestamp_format = 'YYYY-MM-DD HH24:MI:SS.FF'
  nls_timestamp_tz_format = 'YYYY-MM-DD"T"HH24:MI:SS.FFTZH:TZM' nls_numeric_characters = '.,'`
const IDLE_SECONDS = 30
/** Seconds that a transaction waits for a lock. */
const PATIENCE = 60
/** Only locks are taken and given back by blocks. */
const BLOCK = /^(?:declare|begin)\s/
/** Messages that say that the connection is lost. */
const LOST =
  /^(?:NJS-(?:500|501|503|510|521)|DPI-1010|DPI-1080|ORA-(?:00028|01012|01089|01092|02396|03113|03114|03135|12537|12541))/
const BEYOND_ASCII = /[^\0-\x7f]/
/** The most characters of a text that may be compared with a column of a fixed length. */
const SHORT = 100

/**
 * Takes a lock of the whole server, for which the user needs the right to run DBMS_LOCK. `kind`: keeps locks around
 * transactions from those inside, which end with their transaction.
 */
const takeLock = (kind: 'around' | 'inside', seconds: number): string => `declare
  status number;
begin
  status := dbms_lock.request(${lockId(kind)}, 6, ${seconds}, ${kind === 'inside' ? 'true' : 'false'});
  :taken := case when status in (0, 4) then 1 else 0 end;
end;`

const lockId = (kind: string): string =>
  `dbms_utility.get_hash_value(sys_context('USERENV', 'CURRENT_SCHEMA') || ' ${kind} ' || :P1, 0, 1073741823)`

export class OraclePools extends ClientPools<OracleOptions, oracledb.Pool> {
  override readonly lockStatements = {
    takeInside: takeLock('inside', PATIENCE),
    tryInside: takeLock('inside', 0),
    take: takeLock('around', 0),
    free: `begin\n  :taken := dbms_lock.release(${lockId('around')});\nend;`,
  }

  /** `load`: a test has its own library. */
  constructor(load: () => Promise<Library> = async () => (await import('oracledb')).default) {
    super('oracledb', async () => clientOf(await load()))
  }

  protected override forLocks(options: OracleOptions): OracleOptions {
    return { ...options, poolMax: 1 }
  }
}

function clientOf(library: Library): Client<OracleOptions, oracledb.Pool> {
  return {
    open(given) {
      const { acquireTimeout: _, statementTime: __, ...options } = given
      return library.createPool({
        ...options,
        poolMin: 0,
        poolTimeout: IDLE_SECONDS,
        // The limit below counts for connecting as well.
        queueTimeout: 0,
        sessionCallback: callbackify(async (connection: oracledb.Connection, _tag: string) => {
          await connection.execute(SESSION)
        }),
      })
    },
    async take(pool, { acquireTimeout = 0, statementTime = 0 }) {
      const taking = pool.getConnection()
      const connection = acquireTimeout
        ? await inTime(taking, acquireTimeout, (late) => late.close())
        : await taking
      connection.callTimeout = statementTime
      return new OracleConnection(library, connection)
    },
    close: (pool) => pool.close(0),
  }
}

/** Large values come whole. Days and moments without a zone would get that of this process, so they become texts. */
function fetchTypes(library: Library): ReadonlyMap<unknown, oracledb.FetchTypeResponse> {
  const { DB_TYPE_BLOB, DB_TYPE_CLOB, DB_TYPE_NCLOB, DB_TYPE_DATE, DB_TYPE_TIMESTAMP } = library
  const text = { type: library.STRING as oracledb.DbType }
  const moment = { converter: (value: unknown) => (value instanceof Date ? writeLocal(value) : null) }
  return new Map<unknown, oracledb.FetchTypeResponse>([
    [DB_TYPE_BLOB, { type: library.BUFFER }],
    [DB_TYPE_CLOB, text],
    [DB_TYPE_NCLOB, text],
    [DB_TYPE_DATE, moment],
    [DB_TYPE_TIMESTAMP, moment],
  ])
}

function writeLocal(value: Date): string {
  const write = (...numbers: number[]): string[] => numbers.map((number) => String(number).padStart(2, '0'))
  const day = write(value.getFullYear(), value.getMonth() + 1, value.getDate()).join('-')
  const time = write(value.getHours(), value.getMinutes(), value.getSeconds()).join(':')
  return `${day} ${time}.${String(value.getMilliseconds()).padStart(3, '0')}`
}

class OracleConnection implements DriverConnection {
  usable = true
  private readonly fetchTypes: ReadonlyMap<unknown, oracledb.FetchTypeResponse>
  private isInTransaction = false

  constructor(
    private readonly library: Library,
    private readonly connection: oracledb.Connection,
  ) {
    this.fetchTypes = fetchTypes(library)
  }

  async query(sql: string, parameters: readonly unknown[]): Promise<StatementResult> {
    if (!this.usable) throw new Error('The connection to the database is lost')
    const { library } = this
    const binds: Record<string, oracledb.BindParameter> = {}
    for (const [i, value] of parameters.entries()) binds[`P${i + 1}`] = this.bind(value)
    const output = sql.endsWith(' into :counter') ? 'counter' : BLOCK.test(sql) ? 'taken' : undefined
    if (output) binds[output] = { dir: library.BIND_OUT, type: library.NUMBER }
    try {
      const result = await this.connection.execute<Row>(sql, binds, {
        outFormat: library.OUT_FORMAT_OBJECT,
        autoCommit: !this.isInTransaction,
        fetchTypeHandler: ({ dbType }) => this.fetchTypes.get(dbType),
      })
      const { rows = [], rowsAffected = 0, metaData, outBinds = {} } = result
      const given = [(outBinds as Record<string, unknown>)[output ?? '']].flat()[0] as number | undefined
      return {
        rows: output === 'taken' ? [{ taken: given }] : rows,
        affectedRows: rowsAffected,
        insertId: output === 'counter' ? given : undefined,
        ...(metaData && { columns: metaData.map(({ name }) => ({ name })) }),
      }
    } catch (error) {
      throw this.explain(error as Error)
    }
  }

  /** The first statement begins the transaction. */
  async begin(): Promise<void> {
    this.isInTransaction = true
  }

  async commit(): Promise<void> {
    if (!this.usable) throw new Error('The connection to the database is lost')
    try {
      await this.connection.commit()
    } catch (error) {
      const reason = this.explain(error as Error)
      throw this.usable ? reason : new UnknownOutcomeError(reason)
    }
    this.isInTransaction = false
  }

  async rollback(): Promise<void> {
    await this.connection.rollback()
    this.isInTransaction = false
  }

  release(): void {
    // Nobody else may get a connection whose transaction is still open.
    const drop = !this.usable || this.isInTransaction
    this.connection.close({ drop }).catch(() => undefined)
  }

  private bind(value: unknown): oracledb.BindParameter {
    if (value instanceof Uint8Array) return { val: Buffer.from(value) }
    if (typeof value !== 'string') return { val: value }
    const { DB_TYPE_CHAR, DB_TYPE_NCHAR, DB_TYPE_VARCHAR, DB_TYPE_NVARCHAR } = this.library
    // The blanks that fill a column of a fixed length count, unless the other text has such a type as well.
    const [plain, national] =
      value.length > SHORT ? [DB_TYPE_VARCHAR, DB_TYPE_NVARCHAR] : [DB_TYPE_CHAR, DB_TYPE_NCHAR]
    // A plain text would lose all signs that the server's code page lacks. Only a plain one is found by an index.
    return { val: value, type: BEYOND_ASCII.test(value) ? national : plain }
  }

  private explain(error: Error): Error {
    if (LOST.test(error.message)) this.usable = false
    return error
  }
}
