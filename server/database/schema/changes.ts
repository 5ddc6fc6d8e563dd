// Works out the statements that bring a database from the definition that it was last brought to (`before`) to the
// current one (`after`). No row is lost on the way, and an unchanged definition gives no statement.

import { compare } from './comparison'
import type { Comparison, Identified } from './comparison'
import type { Ddl } from './ddl'
import type { ForeignKeyDefinition, IndexDefinition, TableDefinition } from './definition'

type Tables = readonly TableDefinition[]

/** A foreign key or an index with its table. */
interface Part<T> {
  readonly table: TableDefinition
  readonly part: T
}

interface PartChanges<T> {
  readonly dropped: Part<T>[]
  readonly created: Part<T>[]
  /** The same as before, though perhaps under another name. */
  readonly same: (readonly [before: Part<T>, after: Part<T>])[]
}

export function schemaChanges(before: Tables, after: Tables, ddl: Ddl): string[] {
  const tables = compare(before, after)
  const rebuilt = new Set(
    tables.kept.filter(([old, table]) => ddl.mustRebuild(old, table)).map(([old]) => old),
  )
  const keys = compareParts<ForeignKeyDefinition>(
    tables,
    (table) => table.fks,
    (old, key) => keyMeaning(old, before) === keyMeaning(key, after),
  )
  const indexes = compareParts<IndexDefinition>(
    tables,
    (table) => table.indexes,
    // An index goes with its table when the table is built anew.
    (old, index) => !rebuilt.has(old.table) && indexMeaning(old.part) === indexMeaning(index.part),
  )
  return [
    // What refers to others goes first and comes last, so that the order of the tables doesn't matter.
    ...keys.dropped.flatMap(({ table, part }) => ddl.dropKey(table, part)),
    ...indexes.dropped.map(({ part }) => ddl.dropIndex(part)),
    ...tables.gone.map((table) => ddl.dropTable(table)),
    ...tables.kept.flatMap(([old, table]) =>
      rebuilt.has(old) ? ddl.rebuildTable(old, table) : ddl.changeTable(old, table),
    ),
    ...tables.added.flatMap((table) => ddl.createTable(table)),
    ...indexes.same.flatMap(([old, index]) => ddl.renameIndex(old.part, index.table, index.part)),
    ...indexes.created.map(({ table, part }) => ddl.createIndex(table, part)),
    ...keys.same.flatMap(([old, key]) => ddl.renameKey(old.table, old.part, key.table, key.part)),
    ...keys.created.flatMap(({ table, part }) => ddl.createKey(table, part)),
  ]
}

/** Parts that are no longer the same are dropped and created again. */
function compareParts<T extends Identified>(
  tables: Comparison<TableDefinition>,
  partsOf: (table: TableDefinition) => readonly T[] | undefined,
  isSame: (before: Part<T>, after: Part<T>) => boolean,
): PartChanges<T> {
  const changes: PartChanges<T> = { dropped: [], created: [], same: [] }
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
      if (isSame(was, wanted)) changes.same.push([was, wanted])
      else {
        changes.dropped.push(was)
        changes.created.push(wanted)
      }
    }
  }
  return changes
}

/**
 * What a foreign key says, in ids, so that new names leave it as it is. The primary key that it relies on and the types
 * that it compares belong to it: while they change, the key has to be away.
 */
function keyMeaning({ table, part }: Part<ForeignKeyDefinition>, tables: Tables): string {
  const { t, ur, dr, refs } = part
  const target = tables.find(({ name }) => name === t)
  const columns = Object.entries(refs).map(([ownId, name]) => {
    const own = table.fields.find(({ id }) => id === ownId)
    const referred = target?.fields.find((field) => field.name === name)
    return [ownId, own?.datatype, referred?.id, referred?.datatype]
  })
  const primaryKey = target?.fields.filter(({ pk }) => pk).map(({ id }) => id)
  return JSON.stringify([target?.id, primaryKey, columns, ur, dr])
}

function indexMeaning({ un = false, fields }: IndexDefinition): string {
  return JSON.stringify([un, fields])
}
