// Copies the invented town within its database. The copies are other apps with the same people, shops and products.

import type pg from 'pg'
import { definition } from '../../app/tables/definition'

export interface MoreTown {
  readonly tenant: string
  readonly launcher: string
}

export const SECOND: MoreTown = { tenant: 'vyk002', launcher: 'second' }

/** Tables whose rows belong to all towns. */
const SHARED = new Set(['Lingua', 'Icona', 'Config', 'Tag', 'App'])

export async function addTowns(sql: pg.Client, towns: readonly MoreTown[]): Promise<void> {
  await sql.query('set session_replication_role = replica')
  const tenants = towns.map(({ tenant }) => tenant)
  await sql.query(
    `insert into "App" select (jsonb_populate_record(a, jsonb_build_object('Codice', tenant, 'IDLauncher', launcher))).*
       from "App" a, unnest($1::text[], $2::text[]) town (tenant, launcher)`,
    [tenants, towns.map(({ launcher }) => launcher)],
  )
  for (const { name, fields } of definition.tables) {
    if (SHARED.has(name)) continue
    const columns = fields.map(({ name: column, datatype }) => {
      if (column === 'IDApp') return 'tenant'
      return datatype === 'id' ? `md5("${column}"::text || tenant)::uuid` : `"${column}"`
    })
    const names = fields.map(({ name: column }) => `"${column}"`).join()
    await sql.query(
      // The rows of a town lie together, as if its shops had been entered one after the other.
      `insert into "${name}" (${names}) select ${columns.join()} from "${name}", unnest($1::text[]) tenant order by tenant`,
      [tenants],
    )
  }
  await sql.query('set session_replication_role = origin')
}
