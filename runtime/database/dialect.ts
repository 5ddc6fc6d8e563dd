// What tells one kind of database from another when SQL is written: tables of names, no code.

import type { DataType } from '../values/convert'
import type { FunctionTable } from './functions'

export interface Dialect {
  /** Names of column types. New columns get the first one; all are known when a column is read back. */
  readonly typemap: ReadonlyMap<DataType, readonly string[]>
  /** Upper-case words that are quoted when they serve as names. */
  readonly keywords: ReadonlySet<string>
  /** Made with `functionTable`, from what differs from the usual functions. */
  readonly functions: FunctionTable
  /** Columns of the tables in which the synchronisation channel keeps its messages. */
  readonly messageColumns: readonly string[]
}
