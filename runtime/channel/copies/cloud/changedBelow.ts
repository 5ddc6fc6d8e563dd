// Finds the rows that the database deletes by itself together with the one to which they refer, or that get its new key. No
// save tells of them, and phones would keep their copies as they were.

import type { Database } from '../../../database/database'
import type { Row } from '../../../database/driver'
import { field, op, value } from '../../../database/query'
import type { QueryToken } from '../../../database/query'
import { fieldById } from '../../../database/schema/definition'
import type { TableDefinition } from '../../../database/schema/definition'
import type { Document } from '../../../documents/document'
import type { DocumentClass } from '../../../documents/documentClass'
import type { DocumentSchema } from '../../../documents/documentSchema'
import { fieldOf } from '../../../documents/saving/statements'

/** Most rows that one query names. */
const MOST_NAMED = 100

/** A foreign key whose rows go with those to which they refer, or follow their keys. */
interface Cascade {
  readonly table: TableDefinition
  /** The table to which it refers. */
  readonly to: string
  /** Its own columns, each with the one that has the same value there. */
  readonly columns: readonly (readonly [own: string, other: string])[]
}

/** A row with the new values of its columns, by their names. */
type Change = readonly [row: Row, next: Row]

/**
 * The documents of these classes that are about to go with this one, or to follow its key. Must be called in the transaction that
 * writes it, where those that were deleted before aren't found any more.
 */
export async function findChangedBelow(
  document: Document,
  classes: readonly DocumentClass[],
): Promise<Document[]> {
  const { dataStore: store, deleted } = document
  if (!store) return []
  const { tables } = store.schema
  const wanted = new Set(classes.map(({ schema }) => schema.dmCode!))
  const cascades = cascadesTo(tables, wanted, deleted ? 'dr' : 'ur')
  const reaches = ({ columns }: Cascade, next: Row): boolean =>
    deleted || columns.some(([, other]) => other in next)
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
  const follow = async (name: string, above: readonly Change[]): Promise<void> => {
    // Rows that follow a key get that of their own one.
    const together = deleted ? MOST_NAMED : 1
    for (const cascade of cascades.filter(({ to }) => to === name))
      for (let from = 0; from < above.length; from += together) {
        const { table, columns } = cascade
        const some = above.slice(from, from + together)
        const [, next] = some[0]!
        if (!reaches(cascade, next)) continue
        const keys = some.map(([row]) => row)
        const followed = columns.filter(([, other]) => other in next)
        const changed = Object.fromEntries(followed.map(([own, other]) => [own, next[other]]))
        const rows = await read(table, [refersToOne(columns, keys)])
        const changes = rows.map((row): Change => [row, changed])
        for (const content of classes.filter(({ schema }) => schema.dmCode === table.name))
          found.push(...changes.map((change) => asDocument(document, content, change)))
        await follow(table.name, changes)
      }
  }
  // A document has a row in the table of each class that its own one extends, too.
  for (let schema: DocumentSchema | undefined = document.schema; schema; schema = schema.baseMD) {
    const table = tables.find(({ name }) => name === schema.dmCode)
    const changed = schema.properties.filter(
      (property) => !deleted && property.isMaster() && document.originalValues?.has(property.name),
    )
    const next = Object.fromEntries(
      changed.map((property) => [fieldOf(property, schema), document.getColumn(property.name)]),
    )
    if (!table || !cascades.some((cascade) => cascade.to === table.name && reaches(cascade, next))) continue
    const rows = await read(table, document.getDeleteQuery(store, schema).where!)
    await follow(
      table.name,
      rows.map((row) => [row, next]),
    )
  }
  return found
}

/** The row with its change, as a document that is saved together with the one above it. */
function asDocument(
  { app, dataStore, deleted }: Document,
  content: DocumentClass,
  [row, next]: Change,
): Document {
  const below = new content(app)
  const { schema } = below
  below.takeValues(valuesOf(schema, row))
  Object.assign(below, { dataStore, loaded: true, deleted })
  for (const property of schema.properties) {
    const { name } = property
    const column = fieldOf(property, schema)
    if (!property.isMaster() || !(column in next)) continue
    const before = below.getColumn(name)
    below.assignValue(name, next[column], false)
    below.setOriginalValue(name, before)
  }
  return below
}

/** The foreign keys by which a deletion, or a new key, may reach one of these tables. */
function cascadesTo(
  tables: readonly TableDefinition[],
  wanted: ReadonlySet<string>,
  rule: 'dr' | 'ur',
): Cascade[] {
  const all = tables.flatMap((table) =>
    (table.fks ?? [])
      .filter((key) => key[rule] === 'c')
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
