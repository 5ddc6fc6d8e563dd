// A copy of the invented town in the same database: another app with the same people, shops and goods.

import type pg from 'pg'
import { definition } from '../../server/classes/DBVyk/definition'

export const SECOND = { tenant: 'vyk002', launcher: 'second' } as const

/** What belongs to no town, and so to both. */
const SHARED = new Set(['Lingua', 'Icona', 'Config', 'Tag', 'App'])

export async function addSecondTown(sql: pg.Client): Promise<void> {
  await sql.query('set session_replication_role = replica')
  await sql.query(
    `insert into "App" select (jsonb_populate_record(a, jsonb_build_object('Codice', $1::text, 'IDLauncher', $2::text))).* from "App" a`,
    [SECOND.tenant, SECOND.launcher],
  )
  for (const { name, fields } of definition.tables) {
    if (SHARED.has(name)) continue
    const columns = fields.map(({ name: column, datatype }) => {
      if (column === 'IDApp') return `'${SECOND.tenant}'`
      return datatype === 'id' ? `md5("${column}"::text || '${SECOND.tenant}')::uuid` : `"${column}"`
    })
    const names = fields.map(({ name: column }) => `"${column}"`).join()
    await sql.query(`insert into "${name}" (${names}) select ${columns.join()} from "${name}"`)
  }
  await sql.query('set session_replication_role = origin')
}
