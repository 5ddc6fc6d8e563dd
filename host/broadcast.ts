// Carries messages between the hosts that share one PostgreSQL, so that a balancer may put several side by side.

import { createAdapter } from '@socket.io/postgres-adapter'
import pg from 'pg'
import type { Server } from 'socket.io'
import { createHostTables, MESSAGE_TABLE } from './hostTables'
import { log } from './log'

/** Most connections that the hosting process itself needs. */
export const HOST_CONNECTIONS = 4
/** Milliseconds to wait for a server that doesn't answer. */
const PATIENCE = 30_000

/** Gives the connections that the hosting process uses. Whoever connects must end them. */
export async function connectHosts(io: Server, databaseUrl: string): Promise<pg.Pool> {
  const pool = new pg.Pool({
    connectionString: databaseUrl,
    max: HOST_CONNECTIONS,
    connectionTimeoutMillis: PATIENCE,
    query_timeout: PATIENCE,
  })
  // A lost connection is replaced; without these listeners its error would end the process. The pool reports
  // connections that are idle, and the one that listens for the other hosts reports itself.
  const lost = (error: Error): void => log('WARN', `Connection to the other hosts lost: ${error.message}`)
  pool.on('error', lost)
  pool.on('connect', (client) => client.on('error', lost))
  await createHostTables(pool)
  const errorHandler = (error: Error): void =>
    log('WARN', `Message to the other hosts not sent: ${error.message}`)
  io.adapter(createAdapter(listening(pool), { tableName: MESSAGE_TABLE, errorHandler }))
  return pool
}

/** How many connections the server allows, for all that use it. */
export async function connectionLimit(pool: pg.Pool): Promise<string> {
  const { rows } = await pool.query<{ max_connections: string }>('show max_connections')
  return rows[0]!.max_connections
}

/**
 * The adapter listens on a connection of the pool. When that connection ends the adapter takes another one, but never
 * gives the ended one back.
 */
function listening(pool: pg.Pool): pg.Pool {
  const connect = async (): Promise<pg.PoolClient> => {
    const client = await pool.connect()
    client.once('end', () => client.release(true))
    return client
  }
  return { connect, query: pool.query.bind(pool) } as unknown as pg.Pool
}
