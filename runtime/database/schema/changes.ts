// Works out the statements that bring a database from the definition that it was last brought to (`before`) to the
// current one (`after`). No row is lost on the way, and an unchanged definition gives no statement.

import { compare, renames } from './comparison'
import type { Comparison, Identified } from './comparison'
import type { Ddl } from './ddl'
import { fieldById } from './definition'
import type { FieldDefinition, ForeignKeyDefinition, IndexDefinition, TableDefinition } from './definition'

type Tables = readonly TableDefinition[]

/** A foreign key or an index with its table. */
export interface Part<T> {
  readonly table: TableDefinition
  readonly part: T
}

interface PartChanges<T> {
  readonly dropped: Part<T>[]
  readonly created: Part<T>[]
}

/** What becomes of the tables, of their keys and of their indexes. */
interface Changes {
  readonly tables: Comparison<TableDefinition>
  /** The tables that are built anew, as they were. */
  readonly rebuilt: ReadonlySet<TableDefinition>
  readonly keys: PartChanges<ForeignKeyDefinition>
  readonly indexes: PartChanges<IndexDefinition>
}

export function findChanges(before: Tables, after: Tables, ddl: Ddl): Changes {
  mustDiffer('The tables', after)
  for (const { name, fields } of after) mustDiffer(`In ${name} the columns`, fields)
  const tables = compare(before, after)
  const rebuilt = new Set(
    tables.kept.filter(([old, table]) => ddl.mustRebuild(old, table)).map(([old]) => old),
  )
  const keys = compareParts<ForeignKeyDefinition>(
    tables,
    (table) => table.fks,
    (old, key) => keyMeaning(old, before, ddl) === keyMeaning(key, after, ddl),
  )
  const indexes = compareParts<IndexDefinition>(
    tables,
    (table) => table.indexes,
    // An index disappears with its table when the table is built anew, so it isn't kept then.
    (old, index) =>
      !rebuilt.has(old.table) &&
      indexMeaning(old.part) === indexMeaning(index.part) &&
      indexedColumns(old, ddl) === indexedColumns(index, ddl),
  )
  return { tables, rebuilt, keys, indexes }
}

export function schemaChanges(before: Tables, after: Tables, ddl: Ddl): string[] {
  const { tables, rebuilt, keys, indexes } = findChanges(ddl.accepted(before), ddl.accepted(after), ddl)
  return [
    // Keys and indexes are dropped first and created last. The order of the tables then doesn't matter.
    ...keys.dropped.flatMap(({ table, part }) => ddl.dropKey(table, part)),
    ...indexes.dropped.map(({ table, part }) => ddl.dropIndex(part, table)),
    ...tables.gone.map((table) => ddl.dropTable(table)),
    ...renames(tables.kept, ddl.isSameName, (from, to) => ddl.renameTable(from, to)),
    ...tables.kept.flatMap(([old, table]) => {
      const renamed = { ...old, name: table.name }
      return rebuilt.has(old) ? ddl.rebuildTable(renamed, table) : ddl.changeTable(renamed, table)
    }),
    ...tables.added.flatMap((table) => [...ddl.createTable(table), ...ddl.giveAway(table.name)]),
    ...indexes.created.flatMap(({ table, part }) => ddl.createIndex(table, part)),
    ...keys.created.flatMap(({ table, part }) => ddl.createKey(table, part)),
  ]
}

/** A copied line often keeps its id. The rows of the one would go to the other. */
function mustDiffer(kind: string, objects: readonly Identified[]): void {
  const names = new Map<string, string>()
  for (const { id, name } of objects) {
    const other = names.get(id)
    if (other !== undefined) throw new Error(`${kind} ${other} and ${name} have the same id`)
    names.set(id, name)
  }
}

/** Parts that are no longer the same are dropped and created again. */
function compareParts<T extends Identified>(
  tables: Comparison<TableDefinition>,
  partsOf: (table: TableDefinition) => readonly T[] | undefined,
  isSame: (before: Part<T>, after: Part<T>) => boolean,
): PartChanges<T> {
  const changes: PartChanges<T> = { dropped: [], created: [] }
  const all = (table: TableDefinition): Part<T>[] => (partsOf(table) ?? []).map((part) => ({ table, part }))
  for (const table of tables.gone) changes.dropped.push(...all(table))
  for (const table of tables.added) changes.created.push(...all(table))
  for (const [old, table] of tables.kept) {
    const parts = compare(partsOf(old), partsOf(table))
    changes.dropped.push(...parts.gone.map((part) => ({ table: old, part })))
    changes.created.push(...parts.added.map((part) => ({ table, part })))
    for (const [oldPart, part] of parts.kept) {
      const was = { table: old, part: oldPart }
      const wanted = { table, part }
      if (isSame(was, wanted)) continue
      changes.dropped.push(was)
      changes.created.push(wanted)
    }
  }
  return changes
}

/**
 * A text that changes when the foreign key must be dropped and created again. Tables and columns stand in it by their
 * ids, so new names change nothing. It also holds the primary key and the types that the foreign key relies on, which
 * can't change while it exists, and its own name, which the database may have cut.
 */
export function keyMeaning({ table, part }: Part<ForeignKeyDefinition>, tables: Tables, ddl: Ddl): string {
  const { name, t, ur, dr, refs } = part
  const target = tables.find((candidate) => candidate.name === t)
  const typeOf = (field: FieldDefinition | undefined): string | undefined =>
    field && ddl.dataType(field) + ddl.indexedMeaning(field)
  const columns = Object.entries(refs).map(([ownId, column]) => {
    const own = table.fields.find(({ id }) => id === ownId)
    const referred = target?.fields.find((field) => field.name === column)
    return [ownId, typeOf(own), referred?.id, typeOf(referred)]
  })
  const primaryKey = target?.fields.filter(({ pk }) => pk).map(({ id }) => id)
  const held = ddl.keysHoldIndexes ? indexesOn(table, Object.keys(refs)) : undefined
  return JSON.stringify([table.name, name, target?.id, primaryKey, columns, ur, dr, held])
}

/** What tells whether the indexes with any of these columns stay as they are. */
function indexesOn({ fields, indexes = [] }: TableDefinition, ids: readonly string[]): unknown[] {
  const unique = fields.filter(({ id, uq }) => uq && ids.includes(id)).map(({ id }) => id)
  return [unique, ...indexes.filter((index) => index.fields.some((id) => ids.includes(id))).map(indexMeaning)]
}

function indexedColumns({ table, part }: Part<IndexDefinition>, ddl: Ddl): string {
  return part.fields.map((id) => ddl.indexedMeaning(fieldById(table, id))).join()
}

export function indexMeaning({ name, un = false, fields }: IndexDefinition): string {
  return JSON.stringify([name, un, fields])
}
