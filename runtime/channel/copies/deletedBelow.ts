// Finds the rows that the database deletes by itself together with the one to which they refer. No save tells of them, and
// phones would keep their copies.

import type { Database } from '../../database/database'
import type { Row } from '../../database/driver'
import { field, op, value } from '../../database/query'
import type { QueryToken } from '../../database/query'
import { fieldById } from '../../database/schema/definition'
import type { TableDefinition } from '../../database/schema/definition'
import type { Document } from '../../documents/document'
import type { DocumentClass } from '../../documents/documentClass'
import type { DocumentSchema } from '../../documents/documentSchema'
import { fieldOf } from '../../documents/saving/statements'

/** Most rows that one query names. */
const MOST_NAMED = 100

/** A foreign key whose rows go with those to which they refer. */
interface Cascade {
  readonly table: TableDefinition
  /** The table to which it refers. */
  readonly to: string
  /** Its own columns, each with the one that has the same value there. */
  readonly columns: readonly (readonly [own: string, other: string])[]
}

/**
 * The documents of these classes that are about to go with this one. Must be called in the transaction that deletes it, where
 * those that were deleted before aren't found any more.
 */
export async function findDeletedBelow(
  document: Document,
  classes: readonly DocumentClass[],
): Promise<Document[]> {
  const { app, dataStore: store } = document
  if (!store) return []
  const { tables } = store.schema
  const cascades = cascadesTo(tables, new Set(classes.map(({ schema }) => schema.dmCode!)))
  const found: Document[] = []
  const seen = new Set<string>()

  const read = async (table: TableDefinition, where: QueryToken[]): Promise<Row[]> => {
    const keys = table.fields.filter(({ pk }) => pk)
    const rows = await readRows(store, table, where)
    return rows.filter((row) => {
      const name = JSON.stringify([table.name, ...keys.map((key) => row[key.name])])
      return !seen.has(name) && seen.add(name)
    })
  }
  const follow = async (name: string, above: readonly Row[]): Promise<void> => {
    for (const { table, columns } of cascades.filter(({ to }) => to === name))
      for (let from = 0; from < above.length; from += MOST_NAMED) {
        const rows = await read(table, [refersToOne(columns, above.slice(from, from + MOST_NAMED))])
        for (const content of classes.filter(({ schema }) => schema.dmCode === table.name))
          for (const row of rows) {
            const below = new content(app)
            below.takeValues(valuesOf(content.schema, row))
            Object.assign(below, { dataStore: store, loaded: true, deleted: true })
            found.push(below)
          }
        await follow(table.name, rows)
      }
  }
  // A document has a row in the table of each class that its own one extends, too.
  for (let schema: DocumentSchema | undefined = document.schema; schema; schema = schema.baseMD) {
    const table = tables.find(({ name }) => name === schema.dmCode)
    if (table && cascades.some(({ to }) => to === table.name))
      await follow(table.name, await read(table, document.getDeleteQuery(store, schema).where!))
  }
  return found
}

/** The foreign keys by which a deletion may reach one of these tables. */
function cascadesTo(tables: readonly TableDefinition[], wanted: ReadonlySet<string>): Cascade[] {
  const all = tables.flatMap((table) =>
    (table.fks ?? [])
      .filter(({ dr }) => dr === 'c')
      .map(({ t: to, refs }) => ({
        table,
        to,
        columns: Object.entries(refs).map(([id, other]) => [fieldById(table, id).name, other] as const),
      })),
  )
  const reached = new Set(wanted)
  for (let size = 0; size < reached.size;) {
    size = reached.size
    for (const { table, to } of all) if (reached.has(table.name)) reached.add(to)
  }
  return all.filter(({ table }) => reached.has(table.name))
}

function refersToOne(columns: Cascade['columns'], rows: readonly Row[]): QueryToken {
  const keys = rows.map((row) =>
    op('and', ...columns.map(([own, other]) => op('=', field(own), value(row[other])))),
  )
  return op('or', ...keys)
}

/** Until the transaction ends nobody else can change the rows, or add others that refer to them. */
async function readRows(
  store: Database,
  { name, schema, fields }: TableDefinition,
  where: QueryToken[],
): Promise<readonly Row[]> {
  const columns = fields.filter(({ datatype }) => datatype !== 'bl')
  const parameters: unknown[] = []
  const select = columns.map((column) => field(column.name))
  const from = [{ expr: name, ...(schema && { schema }) }]
  const text = store.createSqlStatement({ type: 's', select, from, where, locked: true }, parameters)
  const result = await store.executeSQL(text, true, parameters)
  return store.getRows(result, { columns: new Map(columns.map((column) => [column.name, column])) })
}

/** The table of a class that extends another one also has the keys of that one. */
function valuesOf(schema: DocumentSchema, row: Row): Row {
  const stored = [...schema.ownProperties.filter((own) => own.isMaster()), ...(schema.baseMD?.keys ?? [])]
  return Object.fromEntries(stored.map((property) => [property.name, row[fieldOf(property, schema)]]))
}
