// The tables that the hosts need themselves. They stand apart from the app's.

import type pg from 'pg'
import { KEY_TABLE } from './cipherKey'
import { PARAMETER_TABLE } from './parameters'

const SCHEMA = 'host'
/** For messages between the hosts that are too long to be sent directly. */
export const MESSAGE_TABLE = `${SCHEMA}.socket_attachments`

export async function createHostTables(pool: pg.Pool): Promise<void> {
  const client = await pool.connect()
  try {
    // Hosts that start together take turns: two of them creating at once would collide in spite of "if not exists".
    await client.query(`begin; select pg_advisory_xact_lock(hashtext('${MESSAGE_TABLE}'))`)
    await client.query(`create schema if not exists ${SCHEMA}`)
    await client.query(
      `create table if not exists ${MESSAGE_TABLE} (id bigserial unique, created_at timestamptz default now(), payload bytea)`,
    )
    await client.query(
      `create table if not exists ${PARAMETER_TABLE} (name text primary key, value text not null)`,
    )
    await client.query(`create table if not exists ${KEY_TABLE} (proof text not null)`)
    await client.query('commit')
    client.release()
  } catch (error) {
    client.release(true)
    throw error
  }
}
