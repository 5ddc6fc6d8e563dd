// Connections to PostgreSQL servers, one pool for each way to connect.

import pg from 'pg'
import type { PoolConfig } from 'pg'

const toNumber = (text: string): number => Number.parseInt(text, 10)
const asText = (text: string): string => text
/** Identifiers are compared as texts, and the application writes them in capitals. */
const toUpperCase = (text: string): string => text.toUpperCase()

/** How values arrive, by the number of their type; all others as the client library gives them. */
const PARSERS: ReadonlyMap<number, (text: string) => unknown> = new Map<number, (text: string) => unknown>([
  [pg.types.builtins.INT8, toNumber],
  [pg.types.builtins.DATE, asText],
  [pg.types.builtins.TIME, asText],
  [pg.types.builtins.TIMETZ, asText],
  [pg.types.builtins.UUID, toUpperCase],
])

/** A statement whose server has vanished from the network fails in the end. */
const KEEP_ALIVE = { keepAlive: true, keepAliveInitialDelayMillis: 10_000 }

export class PostgresPools {
  private readonly pools = new Map<string, pg.Pool>()

  get(options: PoolConfig): pg.Pool {
    const key = JSON.stringify(options)
    let pool = this.pools.get(key)
    if (!pool) {
      pool = new pg.Pool({ ...options, ...KEEP_ALIVE, types: { getTypeParser } })
      // An idle connection was lost and is out of the pool already. Whoever needs the server next hears of it.
      pool.on('error', () => undefined)
      this.pools.set(key, pool)
    }
    return pool
  }

  /** Closes all connections, once they have been given back. */
  async end(): Promise<void> {
    await Promise.all([...this.pools.values()].map((pool) => pool.end()))
    this.pools.clear()
  }
}

const getTypeParser: typeof pg.types.getTypeParser = (id, format) =>
  (format !== 'binary' && PARSERS.get(id)) || pg.types.getTypeParser(id, format)
