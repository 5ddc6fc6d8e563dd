// The definition of a database: its tables, columns, keys and indexes. A database keeps a copy of the definition that
// it was last brought to, so the `id` of an object never changes once it was written: by it a renamed object is found.

import type { DataType } from '../../session/convert'

export interface DataModelSchema {
  readonly id: string
  /** Name of the data model, under which sessions and documents find its database. */
  readonly name: string
  /** Name of the database class. */
  readonly type: string
  /** Whether names keep their case. SQLite never tells them apart by it. */
  readonly cs: boolean
  readonly tables: readonly TableDefinition[]
}

export interface TableDefinition {
  readonly id: string
  readonly name: string
  /** Namespace on a server; the phone's store has none. */
  readonly schema?: string
  readonly fields: readonly FieldDefinition[]
  readonly fks?: readonly ForeignKeyDefinition[]
  readonly indexes?: readonly IndexDefinition[]
}

export interface FieldDefinition {
  readonly id: string
  readonly name: string
  readonly datatype: DataType
  /** Greatest length of a text, precision of a number. */
  readonly maxlen?: number
  readonly scale?: number
  /** Part of the primary key, in the order of the columns. */
  readonly pk?: boolean
  /** Never null. */
  readonly notn?: boolean
  /** Default; for dates and times "now", "today" and "time" are taken at the moment of the insert. */
  readonly defval?: string | number | boolean
  readonly uq?: boolean
}

/** What happens to the referring rows: restrict, cascade, set default, no action, set null. */
export type ForeignKeyRule = 'r' | 'c' | 'd' | 'n' | 'l'

export interface ForeignKeyDefinition {
  readonly id: string
  readonly name: string
  /** The table that the key refers to. */
  readonly t: string
  /** What an update, and what a deletion, of the row referred to does. */
  readonly ur?: ForeignKeyRule
  readonly dr?: ForeignKeyRule
  /** Id of each own column, and the name of the column that it refers to. */
  readonly refs: Readonly<Record<string, string>>
}

export interface IndexDefinition {
  readonly id: string
  readonly name: string
  readonly un?: boolean
  /** Ids of the columns in their order. */
  readonly fields: readonly string[]
}
