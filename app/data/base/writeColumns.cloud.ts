// Writes single columns of a stored record. Saving the whole document could overwrite what others have changed
// meanwhile.

import { op, set, source, value } from '../../../runtime'
import type { QueryToken, Session, TableDefinition } from '../../../runtime'
import { dbVyk } from '../../tables/dbVyk'

type ColumnOf<T extends TableDefinition> = T['fields'][number]['name']

/** `conditions`: only write when these still hold. Gives the number of rows that were written. */
export async function writeColumns<const T extends TableDefinition>(
  session: Session,
  table: T,
  Codice: string | null,
  columns: { readonly [Column in ColumnOf<T>]?: unknown },
  ...conditions: QueryToken[]
): Promise<number> {
  const { Codice: key } = source<TableDefinition>(table)
  const { affectedRows } = await dbVyk(session).write({
    type: 'u',
    table: table.name,
    select: Object.entries(columns).map(([name, content]) => set(name, value(content))),
    where: [op('=', key!, value(Codice)), ...conditions],
  })
  return affectedRows
}
