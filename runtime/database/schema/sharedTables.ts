// Works out tables with which two versions of the app can work at once: the one that still runs, and the one that is
// being installed. Whatever the older one needs stays. What it couldn't live with waits until it has ended.

import { indexMeaning, keyMeaning } from './changes'
import { compare } from './comparison'
import type { Identified } from './comparison'
import type { Ddl } from './ddl'
import type { FieldDefinition, ForeignKeyDefinition, IndexDefinition, TableDefinition } from './definition'

type Tables = readonly TableDefinition[]

/**
 * Who works with the tables while they change. "others": a version that may need what the wanted one gives up, and write
 * what it forbids. "itself": the wanted one alone. "nobody": it begins as soon as the tables are ready, so only what is
 * quick or needed is done.
 */
export type Users = 'others' | 'itself' | 'nobody'

export interface SharedTables {
  readonly tables: Tables
  /** Changes that wait, and without which the wanted version can't begin. */
  readonly needed: readonly string[]
  /** Changes that wait, and that the wanted version can do without for a while. */
  readonly later: readonly string[]
}

interface Circumstances {
  readonly users: Users
  /** A version may still need what earlier installations have left. */
  readonly keep: boolean
}

/** `held`: what the database holds now. `wanted`: the definition of the version that is being installed. */
export function shareTables(
  held: Tables,
  wanted: Tables,
  ddl: Ddl,
  circumstances: Circumstances,
): SharedTables {
  const { kept, gone } = compare(held, wanted)
  const names = kept.flatMap(([old, table]) => newNames(old, table, ddl))
  // Where names move on, a new object may want one that is still taken.
  if (circumstances.users !== 'nobody' && names.length > 0) return { tables: held, needed: names, later: [] }
  const sharing = new Sharing(held, wanted, ddl, circumstances)
  const predecessors = new Map(kept.map(([old, table]) => [table, old]))
  const tables = [
    ...wanted.map((table) => {
      const old = predecessors.get(table)
      return old ? sharing.share(old, table) : table
    }),
    ...gone.filter((table) => sharing.mayStay(table)).map((table) => ({ ...table, leaving: true })),
  ]
  return { tables, needed: sharing.needed, later: sharing.later }
}

/** The names and primary keys that change. */
function newNames(old: TableDefinition, table: TableDefinition, ddl: Ddl): string[] {
  const { kept } = compare(old.fields, table.fields)
  const isRenamed = ([was, object]: readonly [Identified, Identified]): boolean =>
    !ddl.isSameName(was.name, object.name)
  const successors = new Map(kept)
  const keyBefore = old.fields.flatMap((field) => (field.pk ? (successors.get(field)?.id ?? field.id) : []))
  const key = table.fields.flatMap(({ pk, id }) => (pk ? id : []))
  return [
    ...(isRenamed([old, table]) ? [`${old.name} is called ${table.name}`] : []),
    ...kept.filter(isRenamed).map(([was, field]) => `${old.name}.${was.name} is called ${field.name}`),
    ...(keyBefore.join() === key.join() ? [] : [`${old.name} gets another primary key`]),
  ]
}

class Sharing implements Pick<SharedTables, 'needed' | 'later'> {
  readonly needed: string[] = []
  readonly later: string[] = []
  private readonly users: Users
  private readonly keep: boolean

  constructor(
    private readonly held: Tables,
    private readonly wanted: Tables,
    private readonly ddl: Ddl,
    { users, keep }: Circumstances,
  ) {
    this.users = users
    this.keep = keep
  }

  /** Whether an object may stay that the wanted version doesn't know. */
  mayStay({ leaving = false }: { readonly leaving?: boolean }): boolean {
    return this.users !== 'nobody' && (this.keep || !leaving)
  }

  share(old: TableDefinition, table: TableDefinition): TableDefinition {
    const { kept, added, gone } = compare(old.fields, table.fields)
    const before = new Map(kept.map(([was, field]) => [field, was]))
    const leaving = gone.filter((field) => this.mayStay(field)).map((field) => leave(old, field))
    const fields = [
      ...table.fields.flatMap((field) => {
        const was = before.get(field)
        return was ? this.keepColumn(table, was, field) : this.addColumn(table, field)
      }),
      ...leaving,
    ]
    const fks = this.shareKeys(old, table, {
      columns: new Set(fields.map(({ id }) => id)),
      leaving: new Set(leaving.map(({ id }) => id)),
      // The others leave them empty.
      unknown: new Set(added.flatMap(({ id, notn }) => (notn ? [] : id))),
    })
    const indexes = this.shareIndexes(old, table, fields)
    return {
      ...table,
      fields,
      ...((table.fks || fks.length > 0) && { fks }),
      ...((table.indexes || indexes.length > 0) && { indexes }),
    }
  }

  private keepColumn(table: TableDefinition, old: FieldDefinition, field: FieldDefinition): FieldDefinition {
    const name = `${table.name}.${field.name}`
    if (this.users !== 'nobody' && this.ddl.dataType(old) !== this.ddl.dataType(field)) {
      this.needed.push(`${name} gets another type`)
      return { ...old, notn: old.notn === true && field.notn === true }
    }
    // Whoever runs beside a version that takes up a column again doesn't know it.
    const isUnknown = this.keep || (this.users === 'others' && old.leaving)
    let shared = old.lenient && isUnknown ? { ...field, lenient: true } : field
    if (this.users === 'itself') return shared
    if (field.notn && !old.notn) {
      this.later.push(`${name} becomes required`)
      shared = { ...shared, notn: false }
    }
    if (Boolean(field.uq) !== Boolean(old.uq)) {
      this.later.push(`${name} ${field.uq ? 'becomes unique' : 'is no longer unique'}`)
      shared = { ...shared, uq: !field.uq }
    }
    // A version that always sends a value doesn't notice the new default.
    if (field.defval !== old.defval && !(old.notn && old.defval === undefined)) {
      this.later.push(`${name} gets another default`)
      const { defval: _, ...others } = shared
      shared = old.defval === undefined ? others : { ...others, defval: old.defval }
    }
    return shared
  }

  private addColumn({ name }: TableDefinition, field: FieldDefinition): FieldDefinition | [] {
    if (this.users !== 'nobody' && field.datatype === 'ai') {
      this.needed.push(`${name}.${field.name} comes, and counts all rows`)
      return []
    }
    let added = field
    if (this.users !== 'itself' && field.uq) {
      this.later.push(`${name}.${field.name} becomes unique`)
      added = { ...added, uq: false }
    }
    // The others send no value for it.
    const isLenient = this.users === 'others' && field.notn && field.defval === undefined
    return isLenient ? { ...added, lenient: true } : added
  }

  private shareIndexes(
    old: TableDefinition,
    table: TableDefinition,
    fields: readonly FieldDefinition[],
  ): IndexDefinition[] {
    const { users } = this
    const isPossible = (index: IndexDefinition): boolean =>
      index.fields.every((id) => fields.some((field) => field.id === id))
    return shareParts((old.indexes ?? []).filter(isPossible), (table.indexes ?? []).filter(isPossible), {
      isSame: (was, index) => indexMeaning(was) === indexMeaning(index),
      mayCome: ({ un }) => (un ? users === 'itself' : users !== 'nobody'),
      mayChange: users !== 'others',
      mayStay: (index) => !index.un && this.mayStay(index),
      wait: ({ name }) => this.later.push(`the index ${name} comes, goes or changes`),
    })
  }

  private shareKeys(
    old: TableDefinition,
    table: TableDefinition,
    { columns, leaving, unknown }: Record<'columns' | 'leaving' | 'unknown', ReadonlySet<string>>,
  ): ForeignKeyDefinition[] {
    const { users, held, wanted, ddl } = this
    const isPossible = ({ refs }: ForeignKeyDefinition): boolean =>
      Object.keys(refs).every((id) => columns.has(id))
    return shareParts((old.fks ?? []).filter(isPossible), (table.fks ?? []).filter(isPossible), {
      isSame: (was, key) =>
        keyMeaning({ table: old, part: was }, held, ddl) === keyMeaning({ table, part: key }, wanted, ddl),
      mayCome: ({ refs }) => users === 'itself' || Object.keys(refs).every((id) => unknown.has(id)),
      mayChange: users !== 'others',
      mayStay: ({ refs }) => Object.keys(refs).some((id) => leaving.has(id)),
      wait: ({ name }) => this.later.push(`the foreign key ${name} comes, goes or changes`),
    })
  }
}

/** The wanted version sends no value for the column. The empty value might come twice, or refer to nothing. */
function leave({ fks = [], indexes = [] }: TableDefinition, field: FieldDefinition): FieldDefinition {
  if (!field.notn) return { ...field, leaving: true }
  const isRestricted =
    field.uq ||
    fks.some(({ refs }) => field.id in refs) ||
    indexes.some(({ un, fields }) => un && fields.includes(field.id))
  return { ...field, leaving: true, ...(isRestricted ? { notn: false } : { lenient: true }) }
}

interface PartRules<Part> {
  readonly isSame: (was: Part, part: Part) => boolean
  readonly mayCome: (part: Part) => boolean
  readonly mayChange: boolean
  /** Whether the part may stay although the wanted version doesn't know it. */
  readonly mayStay: (part: Part) => boolean
  /** Notes a change that waits. */
  readonly wait: (part: Part) => void
}

/** The indexes or the foreign keys of a table. */
function shareParts<Part extends Identified>(
  held: readonly Part[],
  wanted: readonly Part[],
  { isSame, mayCome, mayChange, mayStay, wait }: PartRules<Part>,
): Part[] {
  const { kept, gone } = compare(held, wanted)
  const before = new Map(kept.map(([was, part]) => [part, was]))
  return [
    ...wanted.flatMap((part) => {
      const was = before.get(part)
      if (was ? mayChange || isSame(was, part) : mayCome(part)) return [part]
      wait(part)
      return was ? [was] : []
    }),
    ...gone.flatMap((part) => {
      if (mayStay(part)) return [{ ...part, leaving: true }]
      if (mayChange) return []
      wait(part)
      return [part]
    }),
  ]
}

/** The tables without what takes long on many rows: new indexes and foreign keys, and new demands on a column. */
export function withoutDemands(held: Tables, wanted: Tables, ddl: Ddl): Tables {
  const before = new Map(held.map((table) => [table.name, table]))
  return wanted.map((table) => {
    const old = before.get(table.name)
    if (!old) return table
    const fields = new Map(old.fields.map((field) => [field.name, field]))
    const keys = new Set(old.fks?.map((part) => keyMeaning({ table: old, part }, held, ddl)))
    const indexes = new Set(old.indexes?.map(indexMeaning))
    return {
      ...table,
      fields: table.fields.map((field) => {
        const { notn = false, uq = false } = fields.get(field.name) ?? { notn: true }
        return { ...field, notn: notn && field.notn === true, uq: uq && field.uq === true }
      }),
      fks: (table.fks ?? []).filter((part) => keys.has(keyMeaning({ table, part }, wanted, ddl))),
      indexes: (table.indexes ?? []).filter((index) => indexes.has(indexMeaning(index))),
    }
  })
}
