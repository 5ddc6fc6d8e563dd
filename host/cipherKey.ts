// Notices at the start when the key is another one than before. Without this, all people would only read that their passwords
// are wrong.

import { createHmac } from 'node:crypto'
import type pg from 'pg'
import { overConnection } from './databases'

/** Has one row: a text that only this key gives. */
export const KEY_TABLE = 'host.cipher_key'

export async function mustBeSameKey(database: pg.ClientBase | pg.Pool, cipherKey: string): Promise<void> {
  const proof = createHmac('sha256', cipherKey).update('The database belongs to this key').digest('hex')
  await database.query(
    `insert into ${KEY_TABLE} (proof) select $1 where not exists (select from ${KEY_TABLE})`,
    [proof],
  )
  const { rows } = await database.query<{ proof: string }>(`select proof from ${KEY_TABLE}`)
  if (rows.some((known) => known.proof === proof)) return
  throw new Error(
    'The setting CIPHER_KEY is not the key with which this database was served before, so no stored password would fit. ' +
      `If it has to change all the same, empty the table ${KEY_TABLE} first.`,
  )
}

/** The same for a server that only prepares its start, while the one before still runs. */
export function checkKey(databaseUrl: string, cipherKey: string): Promise<void> {
  return overConnection(databaseUrl, async (client) => {
    const { rows } = await client.query<{ table: string | null }>(
      `select to_regclass('${KEY_TABLE}') as table`,
    )
    if (rows[0]?.table) await mustBeSameKey(client, cipherKey)
  })
}
