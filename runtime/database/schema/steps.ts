// Cuts an update into steps that each change one table by one statement, for databases that store every definition
// statement at once. Whoever knows which steps were made can go on after an interruption, also to another definition.

import { findChanges, schemaChanges } from './changes'
import { compare, renames } from './comparison'
import type { Ddl } from './ddl'
import type { FieldDefinition, TableDefinition } from './definition'

type Tables = readonly TableDefinition[]

/** A table as it is and as it becomes. One of them is missing when the table comes or goes. */
export interface SchemaStep {
  readonly was?: TableDefinition | undefined
  readonly is?: TableDefinition | undefined
}

/**
 * The steps from one definition to the other. A step that was made already fails when it is made again, or changes nothing:
 * no name that it gives up is taken in the same step.
 */
export function* schemaSteps(before: Tables, after: Tables, ddl: Ddl): Generator<SchemaStep> {
  const { tables, keys, indexes } = findChanges(before, after, ddl)
  let now = before
  const change = (
    name: string,
    edit: (table: TableDefinition) => TableDefinition | undefined,
  ): SchemaStep => {
    const was = now.find((table) => table.name === name)!
    const step = { was, is: edit(was) }
    now = afterStep(now, step)
    return step
  }

  for (const { table, part } of keys.dropped)
    yield change(table.name, (was) => ({ ...was, fks: was.fks!.filter((key) => key !== part) }))
  for (const { table, part } of indexes.dropped)
    yield change(table.name, (was) => ({ ...was, indexes: was.indexes!.filter((index) => index !== part) }))
  for (const { name } of tables.gone) yield change(name, () => undefined)
  for (const [from, name] of renames(tables.kept, ddl.isSameName, (...names) => names))
    yield change(from, (was) => ({ ...was, name }))
  for (const [, { id, name, fields }] of tables.kept) {
    const { fields: before } = now.find((table) => table.name === name)!
    const free = withFreeNames(before, fields, ddl)
    // Rows that exist get the empty value as a default. New ones must bring their own, so it goes afterwards.
    const filled = withFirstValues(free, fields)
    for (const next of [free, ...(ddl.changesAtOnce ? [] : columnByColumn(free, filled)), filled, fields])
      yield change(name, (was) => ({ ...was, id, fields: next }))
  }
  for (const { fks: _, indexes: __, ...table } of tables.added) {
    const step = { is: table }
    now = afterStep(now, step)
    yield step
  }
  for (const { table, part } of indexes.created)
    yield change(table.name, (was) => ({ ...was, indexes: [...(was.indexes ?? []), part] }))
  for (const { table, part } of keys.created)
    yield change(table.name, (was) => ({ ...was, fks: [...(was.fks ?? []), part] }))
}

export function statementsOf({ was, is }: SchemaStep, ddl: Ddl): string[] {
  return schemaChanges(was ? [was] : [], is ? [is] : [], ddl)
}

export function afterStep(tables: Tables, { was, is }: SchemaStep): Tables {
  if (!was) return [...tables, is!]
  const others = tables.flatMap((table) => (table.name === was.name ? (is ?? []) : table))
  if (!is || is.name === was.name) return others
  // Foreign keys follow the table that they refer to.
  return others.map((table) => ({
    ...table,
    ...(table.fks && { fks: table.fks.map((key) => (key.t === was.name ? { ...key, t: is.name } : key)) }),
  }))
}

/** Columns whose names others shall get have another one meanwhile. */
function withFreeNames(
  before: readonly FieldDefinition[],
  after: readonly FieldDefinition[],
  { isSameName }: Ddl,
): FieldDefinition[] {
  const successors = new Map(compare(before, after).kept)
  return before.map((field) => {
    const isWanted = after.some(
      (other) => other !== successors.get(field) && isSameName(other.name, field.name),
    )
    return isWanted ? { ...field, name: `z_${field.id}` } : field
  })
}

/** The key goes first and comes last. Between them each column changes in one respect after the other. */
function* columnByColumn(
  before: readonly FieldDefinition[],
  after: readonly FieldDefinition[],
): Generator<FieldDefinition[]> {
  const { gone, kept, added } = compare(before, after)
  const keyOf = (fields: readonly FieldDefinition[]): string =>
    fields.flatMap(({ pk, id }) => (pk ? id : [])).join()
  const hasNewKey = keyOf(before) !== keyOf(after)
  const keyless = (field: FieldDefinition): FieldDefinition => (hasNewKey ? { ...field, pk: false } : field)
  let now = before.map(keyless)
  yield now
  for (const { id } of gone) yield (now = now.filter((field) => field.id !== id))
  for (const [{ id, uq = false }, field] of kept) {
    const change = (next: (was: FieldDefinition) => FieldDefinition): FieldDefinition[] =>
      (now = now.map((was) => (was.id === id ? next(was) : was)))
    yield change((was) => ({ ...was, name: field.name }))
    yield change(() => ({ ...keyless(field), id, uq }))
    yield change(() => ({ ...keyless(field), id }))
  }
  for (const field of added) yield (now = [...now, keyless(field)])
}

function withFirstValues(
  before: readonly FieldDefinition[],
  after: readonly FieldDefinition[],
): FieldDefinition[] {
  const { added } = compare(before, after)
  return after.map((field) =>
    field.notn && field.datatype !== 'ai' && added.includes(field) ? { ...field, lenient: true } : field,
  )
}
