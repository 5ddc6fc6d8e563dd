// The definition of a database: its tables, columns, keys and indexes. Each object has an `id` that never changes once
// it was written. A database keeps a copy of its definition, and finds renamed objects by their ids.

import type { DataType } from '../../values/convert'

/** Marks that only the copy has, while two versions of the app use the database. */
interface Shared {
  /** The newest version doesn't know the object any more. It goes with the next installation. */
  readonly leaving?: boolean
}

export interface DataModelSchema {
  readonly id: string
  /** The data model's name. Sessions and documents find its database by it. */
  readonly name: string
  /** Name of the database class. */
  readonly type: string
  /** Whether names are written in their own case. SQLite never distinguishes it. */
  readonly cs: boolean
  readonly tables: readonly TableDefinition[]
}

export interface TableDefinition extends Shared {
  readonly id: string
  readonly name: string
  /** The table's namespace on a server. The phone's database has none. */
  readonly schema?: string
  /**
   * A column that is no longer here is dropped when the new version starts, with all that it holds. Whoever moves that to another
   * table does so in an earlier version, which has both. Phones that are in use, or have changes waiting, still send it. It gets lost
   * unless the class has it in `memory`, for its hooks.
   */
  readonly fields: readonly FieldDefinition[]
  readonly fks?: readonly ForeignKeyDefinition[]
  readonly indexes?: readonly IndexDefinition[]
}

export interface FieldDefinition extends Shared {
  readonly id: string
  /**
   * Phones that are in use, or have changes waiting, still send a class's documents with the former name, and what stands under it
   * is lost. So the class keeps that one for its property, whose `column` is the new name.
   */
  readonly name: string
  /** Phones that don't know of another type yet send values of the former one. What doesn't fit counts as null: "1,5" is no number. */
  readonly datatype: DataType
  /**
   * The greatest length of a text, or the precision of a number. An "f" keeps only seven digits, and fifteen from a `maxlen` of 8
   * on. A company's text that has none may be an enum: no index helps MySQL to sort it, and PostgreSQL finds a "citext" only in
   * its own letter case. Both give a company's whole numbers of more than 15 digits exactly as a "vc" with a `maxlen` of 20, and
   * rounded as an "i".
   */
  readonly maxlen?: number
  readonly scale?: number
  /** The column belongs to the primary key, which has the columns in this order. */
  readonly pk?: boolean
  /**
   * Never null. What phones save that don't know of a new column yet is refused, unless it has a default, or `onValidate` fills it
   * on the cloud.
   */
  readonly notn?: boolean
  /** Default; for dates and times "now", "today" and "time" are taken at the moment of the insert. */
  readonly defval?: string | number | boolean
  readonly uq?: boolean
  /** Only in the copy: one of the versions doesn't know the column. Its rows get the empty value of the type. */
  readonly lenient?: boolean
}

/** What happens to the referring rows: restrict, cascade, set default, no action, set null. */
export type ForeignKeyRule = 'r' | 'c' | 'd' | 'n' | 'l'

export interface ForeignKeyDefinition extends Shared {
  readonly id: string
  readonly name: string
  /** The table that the key refers to. */
  readonly t: string
  /** What happens when the row that is referred to changes its key, and when it is deleted. */
  readonly ur?: ForeignKeyRule
  readonly dr?: ForeignKeyRule
  /** The id of each own column, with the name of the column that it refers to. */
  readonly refs: Readonly<Record<string, string>>
}

export interface IndexDefinition extends Shared {
  readonly id: string
  readonly name: string
  readonly un?: boolean
  /** Ids of the columns in their order. */
  readonly fields: readonly string[]
}

export function fieldById(table: TableDefinition, id: string): FieldDefinition {
  const field = table.fields.find((candidate) => candidate.id === id)
  if (!field) throw new Error(`Table ${table.name} has no column with the id ${id}`)
  return field
}
