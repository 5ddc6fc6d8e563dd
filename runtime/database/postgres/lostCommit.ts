// Finds out how a transaction has ended when its commit was never answered.

import { setTimeout as delay } from 'node:timers/promises'
import pg from 'pg'
import type { PoolConfig } from 'pg'

/** Milliseconds in which a server can start again. */
const PATIENCE = 10_000
const PAUSE = 200

/** Writes a few bytes. When their transaction has ended, the disk has all that was committed before. */
export const WAIT_FOR_DISK = `pg_logical_emit_message(true, '', '')`

export interface OpenTransaction {
  /** The server's number of the transaction. */
  readonly id: string
  /** When it began, as `performance.now()` tells it. */
  readonly start: number
}

/** The questions go over new connections. Gives nothing when none of them answers in time, or when nobody can know. */
export async function wasCommitted(
  transaction: OpenTransaction,
  options: PoolConfig,
): Promise<boolean | undefined> {
  const latest = performance.now() + PATIENCE
  while (performance.now() < latest) {
    const { status, hasCrashed } = (await ask(transaction, options).catch(() => undefined)) ?? {}
    // What the disk didn't have yet is lost with its number, which another transaction gets.
    if (status === 'committed' && hasCrashed) return undefined
    if (status === 'committed' || status === 'aborted') return status === 'committed'
    await delay(PAUSE)
  }
  return undefined
}

interface Status {
  readonly status: unknown
  /** The server has crashed since the transaction began. */
  readonly hasCrashed: boolean
}

async function ask({ id, start }: OpenTransaction, options: PoolConfig): Promise<Status | undefined> {
  const client = new pg.Client({ ...options, connectionTimeoutMillis: PATIENCE, query_timeout: PATIENCE })
  client.on('error', () => undefined)
  try {
    await client.connect()
    const begin = () => `now() - interval '${Math.ceil(performance.now() - start)} ms'`
    // The server may not have noticed that its client has gone. It would keep the transaction open.
    await client.query(
      `select pg_terminate_backend(pid) from pg_stat_activity where backend_xid = $1::xid8::xid and backend_start < ${begin()}`,
      [id],
    )
    // After a crash the server begins its statistics anew.
    const { rows } = await client.query<Status>(
      `select pg_xact_status($1::xid8) as status, stats_reset > ${begin()} as "hasCrashed", ${WAIT_FOR_DISK} from pg_stat_bgwriter`,
      [id],
    )
    return rows[0]
  } finally {
    await client.end()
  }
}
