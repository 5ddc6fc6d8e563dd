// Connections to a MySQL server. Each set of options has its own pool.

import type { FieldPacket, Pool, PoolConnection, PoolOptions, ResultSetHeader } from 'mysql2/promise'
import type { DriverConnection, Row, StatementResult } from '../driver'
import { NamedLocks } from '../postgres/namedLocks'
import type { ServerPools } from '../server'

/** Texts, names and points in time as the standard has them, whatever the server's own settings are. */
const SESSION = `set time_zone = '+00:00', names utf8mb4, sql_mode = 'ANSI_QUOTES,NO_BACKSLASH_ESCAPES,\
STRICT_ALL_TABLES,NO_ENGINE_SUBSTITUTION,ERROR_FOR_DIVISION_BY_ZERO,NO_ZERO_DATE,NO_ZERO_IN_DATE'`

/** These locks have their own names, so that a transaction inside may ask for a lock with the same name. */
const LOCKS = {
  take: "select get_lock(sha2(concat('around ', ?), 256), 0) as taken",
  free: "select release_lock(sha2(concat('around ', ?), 256))",
}

export class MysqlPools implements ServerPools<PoolOptions> {
  readonly lockStatements = LOCKS
  private readonly pools = new Map<string, Promise<Pool>>()
  private readonly locks = new Map<string, NamedLocks>()

  async connect(options: PoolOptions): Promise<DriverConnection> {
    const key = JSON.stringify(options)
    let pool = this.pools.get(key)
    if (!pool) this.pools.set(key, (pool = createPool(options)))
    return new MysqlConnection(await (await pool).getConnection())
  }

  getLocks(options: PoolOptions): NamedLocks {
    const key = JSON.stringify(options)
    let locks = this.locks.get(key)
    if (!locks)
      this.locks.set(
        key,
        (locks = new NamedLocks(() => this.connect({ ...options, connectionLimit: 1 }), LOCKS)),
      )
    return locks
  }

  async end(): Promise<void> {
    for (const pool of this.pools.values()) await (await pool).end()
    this.pools.clear()
  }
}

async function createPool(options: PoolOptions): Promise<Pool> {
  // Loaded with the first connection, because most installations have no such server.
  const { createPool: create } = await import('mysql2/promise')
  const pool = create({ ...options, timezone: 'Z', dateStrings: ['DATE'], idleTimeout: 30_000 })
  pool.pool.on('connection', (connection) =>
    // With other settings it would read texts and times wrongly.
    connection.query(SESSION, (error) => error && connection.destroy()),
  )
  return pool
}

class MysqlConnection implements DriverConnection {
  usable = true
  private isOpen = false

  constructor(private readonly client: PoolConnection) {}

  async query(sql: string, parameters: readonly unknown[]): Promise<StatementResult> {
    try {
      const [answer, fields] = (await (parameters.length > 0
        ? this.client.execute(sql, parameters as string[])
        : this.client.query(sql))) as [Row[] | ResultSetHeader, FieldPacket[]]
      if (Array.isArray(answer))
        return { rows: answer, affectedRows: 0, columns: fields.map(({ name }) => ({ name })) }
      return { rows: [], affectedRows: answer.affectedRows, insertId: answer.insertId || undefined }
    } catch (error) {
      if ((error as { fatal?: boolean }).fatal) this.usable = false
      throw error
    }
  }

  async begin(): Promise<void> {
    await this.query('begin', [])
    this.isOpen = true
  }

  commit(): Promise<void> {
    return this.end('commit')
  }

  rollback(): Promise<void> {
    return this.end('rollback')
  }

  release(): void {
    // Nobody else may get a connection whose transaction is still open.
    if (this.usable && !this.isOpen) this.client.release()
    else this.client.destroy()
  }

  private async end(step: string): Promise<void> {
    await this.query(step, [])
    // Locks belong to the connection, and would outlive the transaction that has taken them.
    await this.query('do release_all_locks()', [])
    this.isOpen = false
  }
}
