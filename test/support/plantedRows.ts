// Adds a row to each table that belongs to somebody else. Each text in it names its table and column, so that a test
// sees what has got out. The database itself records all changes.

import type pg from 'pg'
import { definition } from '../../app/tables/definition'
import { secretColumns } from '../../app/tables/secretColumns'
import type { FieldDefinition } from '../../runtime/database/schema/definition'
import { TENANT } from '../../app/served/town/tenant'

/** All of these rows have this key, so that they belong together. */
export const PLANTED = 'EEEEEEEE-EEEE-4EEE-8EEE-EEEEEEEEEEEE'

export async function plantRows(sql: pg.Client): Promise<void> {
  await sql.query('set session_replication_role = replica')
  for (const { name, fields } of definition.tables) {
    const row = Object.fromEntries(fields.map((field) => [field.name, plantedValue(name, field)]))
    await sql.query(`insert into "${name}" select * from json_populate_record(null::"${name}", $1)`, [
      JSON.stringify(row),
    ])
    // Also marks the secrets in rows that everybody may see. Passwords stay, because people must be able to sign in.
    for (const { name: column, datatype } of fields)
      if (secretColumns.get(name)?.has(column) && datatype === 'vc' && column !== 'Pwd')
        await sql.query(`update "${name}" set "${column}" = $1`, [marker(name, column)])
  }
  await sql.query('set session_replication_role = origin')
}

/** All marked texts in it, as "Table.column". */
export function plantedIn(text: string): string[] {
  return Array.from(text.matchAll(/¤([\w.]+)¤/g), ([, name]) => name!)
}

/** Starts to record changes for `takeChanges`. */
export async function noteChanges(sql: pg.Client): Promise<void> {
  await sql.query(`
    create table changes (change text);
    create function note_change() returns trigger language plpgsql as $$
    declare
      before jsonb := coalesce(to_jsonb(old), '{}');
      after jsonb := coalesce(to_jsonb(new), '{}');
    begin
      insert into changes select concat_ws(' ', case when before ->> 'Codice' = '${PLANTED}' then 'planted' end,
        tg_op, tg_table_name, string_agg(key, ' ' order by key) filter (where tg_op = 'UPDATE'))
        from jsonb_object_keys(before || after) key where before -> key is distinct from after -> key;
      return null;
    end $$`)
  for (const { name } of definition.tables)
    await sql.query(
      `create trigger note_change after insert or update or delete on "${name}" for each row execute function note_change()`,
    )
}

/** The changes since the last call, without repetitions: "UPDATE Cliente Nome Telefono". */
export async function takeChanges(sql: pg.Client): Promise<string[]> {
  const { rows } = await sql.query<{ change: string }>('delete from changes returning change')
  return [...new Set(rows.map(({ change }) => change))].toSorted()
}

function marker(table: string, column: string): string {
  return `¤${table}.${column}¤`
}

function plantedValue(table: string, { name, datatype, maxlen = Infinity }: FieldDefinition): unknown {
  switch (datatype) {
    case 'id':
      return PLANTED
    case 'b':
      return true
    case 'dt':
    case 'da':
      return /Fine|Al$|^DataA$/.test(name) ? '2999-12-31' : '2020-01-01'
    case 'ti':
      return '12:00'
    case 'vc':
    case 'cl':
      if (name === 'IDApp') return TENANT
      if (name.startsWith('IDLingua')) return 'ITA'
      return marker(table, name).length <= maxlen ? marker(table, name) : '¤'
    default:
      return 7
  }
}
