// Finds out how a transaction has ended when its commit was never answered.

import { setTimeout as delay } from 'node:timers/promises'
import pg from 'pg'
import type { PoolConfig } from 'pg'

/** Milliseconds in which a server can start again. */
const PATIENCE = 10_000
const PAUSE = 200

/** Writes a few bytes. When their transaction has ended, the disk has all that was committed before. */
export const WAIT_FOR_DISK = `pg_logical_emit_message(true, '', '')`

/**
 * `id`: the server's number of the transaction. The questions go over new connections. Gives nothing when none of them
 * answers in time.
 */
export async function wasCommitted(id: string, options: PoolConfig): Promise<boolean | undefined> {
  const latest = performance.now() + PATIENCE
  while (performance.now() < latest) {
    const status = await ask(id, options).catch(() => undefined)
    if (status === 'committed' || status === 'aborted') return status === 'committed'
    await delay(PAUSE)
  }
  return undefined
}

async function ask(id: string, options: PoolConfig): Promise<unknown> {
  const client = new pg.Client({ ...options, connectionTimeoutMillis: PATIENCE, query_timeout: PATIENCE })
  client.on('error', () => undefined)
  try {
    await client.connect()
    // The server may not have noticed that its client has gone. It would keep the transaction open.
    await client.query(
      'select pg_terminate_backend(pid) from pg_stat_activity where backend_xid = $1::xid8::xid',
      [id],
    )
    const { rows } = await client.query<{ status: unknown }>(
      `select pg_xact_status($1::xid8) as status, ${WAIT_FOR_DISK}`,
      [id],
    )
    return rows[0]?.status
  } finally {
    await client.end()
  }
}
