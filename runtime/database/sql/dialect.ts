// What tells one kind of database from another when SQL is written: tables of names and small texts. Whatever a dialect
// leaves out is written as most databases want it.

import type { DataType } from '../../values/convert'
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
  /** Makes the messages' `uid` unique, where the column itself can't be. */
  readonly messageIndex?: (table: string) => string
  /** Missing where only one transaction at a time can write. */
  readonly messageOrder?: MessageOrder
  /** Stand around a name that must be quoted. */
  readonly quotes?: readonly [string, string]
  /** Texts are sorted by the codes of their letters, not as in a dictionary. */
  readonly sortsByCode?: boolean
  /** There are no words for true and false. Columns hold 1 and 0. */
  readonly countsTruth?: boolean
  /** Such a column can't stand for a condition, nor a condition for a value. */
  readonly separatesTruth?: boolean
  /** The text as a literal. */
  readonly quoteText?: (text: string) => string
  /** Bytes as a literal, from their hexadecimal digits. */
  readonly quoteBytes?: (digits: string) => string
  /** Stands for a bound value. They are counted from 1. */
  readonly placeholder?: (position: number) => string
  /** Begins a delete whose table has another name in the conditions. */
  readonly deleteFrom?: (table: string, alias: string) => string
  /** A select inside another statement can only be ordered to choose its first rows. */
  readonly ordersResultsOnly?: boolean
  /** The clauses that limit the rows of a select. */
  readonly limits?: (rows: LimitedRows) => RowLimits
  /** What the codes of failed statements mean. */
  readonly failures?: Failures
  /** Updates can't give columns of the rows that they have changed. */
  readonly updatesSilently?: boolean
  /** Savepoints that can stand inside each other, because each has its own name. */
  readonly savepoints?: Savepoints
}

export interface Failures {
  /** Whether the statement contains a value that its column can't hold. */
  readonly isUnfit: (code: string) => boolean
  /** The code for the one of several transactions that is undone because they have waited for each other. */
  readonly deadlock: string
  /** The message without the values that it quotes: people's data must appear in no log and no answer. */
  readonly withoutValues: (message: string, code: string) => string
  /**
   * Only where each definition statement is stored at once: whether this one fails because its change was made before.
   */
  readonly wasMade?: (code: string) => boolean
}

/**
 * Messages get their ids before their transactions end, so that one with a lower id may appear after others. Whoever
 * reads them in the order of their ids must know how far that order is settled. Both get the names of the table and of its
 * column "id" as they stand in statements.
 */
export interface MessageOrder {
  /** Tells everybody, to the end of the transaction, that it may still store messages after the present last one. */
  readonly announce: (table: string, id: string) => string
  /** Selects `last`, the last id, and `settled`, the last one before which nothing can appear any more. */
  readonly settled: (table: string, id: string) => string
}

/**
 * The order of databases where one transaction after the other stores its messages. Each keeps the table's first row, which
 * is no message, to its end.
 */
export const ONE_AFTER_THE_OTHER: MessageOrder = {
  announce: (table, id) => `select ${id} from ${table} where ${id} = 1 for update`,
  settled: (table, id) => `select max(${id}) as last, max(${id}) as settled from ${table}`,
}

/** Texts as the query gives them: numbers or placeholders. */
export interface LimitedRows {
  readonly top: string | undefined
  readonly offset: string | undefined
  readonly isOrdered: boolean
  /** The limits are for the rows of several selects together. */
  readonly isUnion: boolean
  readonly isDistinct: boolean
}

export interface RowLimits {
  /** Stands behind "select". */
  readonly first?: string
  /** Stand at the end, one on each line. */
  readonly last?: readonly string[]
}

/** The statements for the savepoint with this name. */
export interface Savepoints {
  readonly set: (name: string) => string
  /** Missing where savepoints end by themselves. */
  readonly release?: (name: string) => string
  readonly rollBack: (name: string) => string
}

export const STANDARD_SAVEPOINTS: Savepoints = {
  set: (name) => `savepoint ${name}`,
  release: (name) => `release savepoint ${name}`,
  rollBack: (name) => `rollback to savepoint ${name}`,
}
