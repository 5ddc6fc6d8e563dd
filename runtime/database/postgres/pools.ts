// Connections to PostgreSQL servers. Each set of connection options has its own pool.

import { randomUUID } from 'node:crypto'
import { setTimeout as delay } from 'node:timers/promises'
import pg from 'pg'
import type { PoolConfig } from 'pg'
import type { Application } from '../../application/application'
import type { DriverConnection } from '../driver'
import { NamedLocks } from '../namedLocks'
import type { LockStatements } from '../namedLocks'
import { LOCK_INSIDE, PostgresConnection } from './connection'
import { PreparedTexts } from './preparedTexts'
import { readMoment } from './readMoment'
import { WITHOUT_ZONE } from './typemap'

type Log = Pick<Application, 'log'>

/** What JavaScript would round stays a text, so that a column of texts has all digits. */
const toNumber = (text: string): number | string => {
  const number = Number.parseInt(text, 10)
  return Number.isSafeInteger(number) ? number : text
}
const asText = (text: string): string => text
/** Identifiers are compared as texts, and the application writes them in capitals. */
const toUpperCase = (text: string): string => text.toUpperCase()

/** How values are read, by the number of their type. The client library reads all others. */
const PARSERS: ReadonlyMap<number, (text: string) => unknown> = new Map<number, (text: string) => unknown>([
  [pg.types.builtins.INT8, toNumber],
  [pg.types.builtins.DATE, asText],
  [pg.types.builtins.TIME, asText],
  [pg.types.builtins.TIMETZ, asText],
  [pg.types.builtins.TIMESTAMPTZ, readMoment],
  // The client library would read it in the zone of this machine.
  [WITHOUT_ZONE, (text) => readMoment(/\d$/.test(text) ? `${text}+00` : text)],
  [pg.types.builtins.UUID, toUpperCase],
])

/** Lets a statement fail when its server has vanished from the network. */
const KEEP_ALIVE = { keepAlive: true, keepAliveInitialDelayMillis: 10_000 }

/** The server's answer when all its connections are in use, or all that it allows this user. */
const NONE_LEFT = '53300'
/** Longest pause in milliseconds before the server is asked again. */
const PAUSE = 100
/** Milliseconds for which a process goes on with the connections that it has. */
const MODESTY = 2000

export class PostgresPools {
  /** Tells the connections of this process from others. */
  readonly id = randomUUID().slice(0, 8)
  /**
   * Milliseconds that the server waits for the next statement of a transaction that holds a name. A whole town may be
   * waiting for that name.
   */
  longestHold = 10_000
  private readonly pools = new Map<string, pg.Pool>()
  private readonly locks = new Map<string, NamedLocks>()
  private readonly prepared = new PreparedTexts()

  get lockStatements(): LockStatements {
    const limit = `set_config('idle_in_transaction_session_timeout', '${this.longestHold}', true)`
    return {
      takeInside: `select true as taken, ${limit} from ${LOCK_INSIDE}`,
      tryInside: `select taken, ${limit} from ${LOCK_INSIDE.replace('pg_', 'pg_try_')} taken`,
      take: 'select pg_try_advisory_lock(hashtextextended($1, 1)) as taken',
      free: 'select pg_advisory_unlock(hashtextextended($1, 1))',
    }
  }

  async connect(options: PoolConfig, log?: Log): Promise<DriverConnection> {
    try {
      return new PostgresConnection(await this.take(options), options, this.prepared)
    } catch (cause) {
      if (!log) throw cause
      // Users read this error. They needn't know where the database is or who connects to it.
      log.log('ERROR', `No connection to the database: ${String(cause)}`, 'Postgres.connect')
      throw new Error('The database cannot be reached', { cause })
    }
  }

  /** This process's locks on the database of these options. */
  getLocks(options: PoolConfig, log?: Log): NamedLocks {
    const key = JSON.stringify(options)
    let locks = this.locks.get(key)
    if (!locks) {
      const own = { ...options, max: 1, application_name: 'locks' }
      this.locks.set(key, (locks = new NamedLocks(() => this.connect(own, log), this.lockStatements)))
    }
    return locks
  }

  /** Waits for a connection. Several hosts share those of the server, so others may have all of them for a moment. */
  private async take(options: PoolConfig): Promise<pg.PoolClient> {
    const pool = this.get(options)
    const latest = performance.now() + (options.connectionTimeoutMillis ?? 0)
    for (;;) {
      try {
        return await pool.connect()
      } catch (error) {
        const isFull = error instanceof pg.DatabaseError && error.code === NONE_LEFT
        if (!isFull || performance.now() > latest) throw error
      }
      beModest(pool, options.max)
      await delay(PAUSE * Math.random())
    }
  }

  private get(options: PoolConfig): pg.Pool {
    const key = JSON.stringify(options)
    let pool = this.pools.get(key)
    if (!pool) {
      pool = new pg.Pool({ ...options, ...KEEP_ALIVE, types: { getTypeParser } })
      // An idle connection was lost, and has left the pool already. Whoever needs the server next gets the error.
      pool.on('error', () => undefined)
      // One may also be lost in the moment when it is handed over, and nobody listens. Its next statement gets the error.
      pool.on('connect', (client) => client.on('error', () => undefined))
      this.pools.set(key, pool)
    }
    return pool
  }

  /** Waits until all connections have been given back, and closes them. */
  async end(): Promise<void> {
    await Promise.all([...this.pools.values()].map((pool) => pool.end()))
    this.pools.clear()
  }
}

const getTypeParser: typeof pg.types.getTypeParser = (id, format) =>
  (format !== 'binary' && PARSERS.get(id)) || pg.types.getTypeParser(id, format)

/** Lets callers wait for the connections that the pool has, instead of asking a full server again for each of them. */
function beModest(pool: pg.Pool, most: number | undefined): void {
  if (most === undefined || pool.options.max !== most) return
  pool.options.max = Math.max(1, pool.totalCount)
  const askAgain = (): void => {
    pool.options.max = most
    // Otherwise they wait until a connection comes back, and whoever has that may be waiting for them. More than there is room for
    // would only wait, too.
    for (let i = Math.min(pool.waitingCount, most - pool.totalCount); i > 0; i--)
      pool.connect().then(
        (client) => client.release(),
        () => beModest(pool, most),
      )
  }
  setTimeout(askAgain, MODESTY).unref()
}
