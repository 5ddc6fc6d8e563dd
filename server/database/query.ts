// The one description of a query, whatever the database: a record that names tables, columns, functions and values.
// A `Database` turns it into the SQL of its dialect.
//
// Values of a call become part of the query, so a query is made anew by a function on each call and never kept as a
// constant of a module.

import type { DataType } from '../session/convert'

/** Select, insert, update, delete; a query without a type is written by hand. */
export type QueryType = 's' | 'i' | 'u' | 'd'

export interface QueryObject {
  type?: QueryType
  /** Name of the data model that the query is for. */
  dm?: string
  id?: string
  name?: string

  /** Select: the columns of the result. Insert and update: the new values, each with its `field`. */
  select?: QueryToken[]
  /** The first table stands alone, each later one is joined or, without `join`, listed. */
  from?: TableToken[]
  /** All conditions must hold. One that uses an aggregate counts for `having`. */
  where?: QueryToken[]
  /** Plain columns beside aggregates are grouped without being listed here. */
  group?: QueryToken[]
  having?: QueryToken[]
  order?: QueryToken[]
  /** Greatest number of rows. */
  top?: QueryToken
  /** Number of rows to skip. */
  offset?: QueryToken
  distinct?: boolean
  /** A further select whose rows follow. Order, top and offset of the first query hold for both. */
  union?: UnionQuery

  /** Table that an insert, update or delete writes to. */
  table?: string
  /** Its namespace; the phone's store has none. */
  schema?: string
  alias?: string
  /** A select whose rows are inserted. */
  subquery?: QueryObject
  /** Column of an insert that the database counts up; its new value comes back with the result. */
  counter?: string
  /** The insert replaces a row with the same key, where the dialect can do that. */
  upsert?: boolean

  /** Texts of a query written by hand, put together as they are. */
  custom?: QueryToken[]
}

export interface UnionQuery extends QueryObject {
  /** Keeps rows that appear in both. */
  all?: boolean
}

/** An element of a query. The functions below make the usual ones. */
export interface QueryToken {
  /** Name of a column, function or operator, or a piece of SQL as it stands: never anything from outside. */
  expr?: string | number
  /** Makes the token a column: alias of its table, empty for the only or first one. */
  from?: string
  /** Operands, or in a token without `expr` a list that is written in its order. */
  p?: QueryToken[]
  op?: boolean
  funct?: boolean
  aggr?: boolean
  /** A nested select. */
  subquery?: QueryObject
  /** `expr` refers to a value of the screen or session, which the data map puts into `value`. */
  clientRef?: boolean
  value?: unknown
  /** `value` is bound to the statement instead of being written into it. */
  asPar?: boolean
  /** Type of a value. */
  dt?: DataType
  /** A value of the calling code. */
  locVar?: unknown
  /** Name in the result. */
  alias?: string
  order?: 'a' | 'd'
  /** Column that an insert or update gives the token's value. */
  field?: string
}

export interface TableToken {
  expr: string
  alias?: string
  schema?: string
  /** "inner join", "left outer join". */
  join?: string
  /** The condition of the join, as a list. */
  p?: QueryToken[]
}

/** `from`: alias of the column's table; left out for the only one. */
export function field(name: string, from = ''): QueryToken {
  return { expr: name, from }
}

/** An operator with its operands; without any it stands between its neighbours in a list. */
export function op(name: string, ...operands: QueryToken[]): QueryToken {
  return operands.length > 0 ? { expr: name, op: true, p: operands } : { expr: name, op: true }
}

/** A function by its name in the function table: "count", "lower", "now". */
export function fn(name: string, ...operands: QueryToken[]): QueryToken {
  return { expr: name, funct: true, p: operands }
}

/** A value written into the statement, safely quoted. */
export function value(locVar: unknown): QueryToken {
  return { locVar }
}

/** A value bound to the statement: for bytes, and for values whose type matters. */
export function param(value: unknown, dt?: DataType): QueryToken {
  return dt ? { value, asPar: true, dt } : { value, asPar: true }
}

export function clientRef(path: string): QueryToken {
  return { expr: path, clientRef: true }
}

/** SQL as it stands: brackets, "between", "and". Never anything from outside. */
export function sql(text: string | number): QueryToken {
  return { expr: text }
}

export function list(...tokens: QueryToken[]): QueryToken {
  return { p: tokens }
}

export function subquery(query: QueryObject): QueryToken {
  return { subquery: query }
}

/** The token under another name in the result. */
export function as(token: QueryToken, alias: string): QueryToken {
  return { ...token, alias }
}

export function asc(token: QueryToken): QueryToken {
  return { ...token, order: 'a' }
}

export function desc(token: QueryToken): QueryToken {
  return { ...token, order: 'd' }
}

/** What an insert or update writes into a column. */
export function set(column: string, token: QueryToken): QueryToken {
  return { ...token, field: column }
}

export function table(name: string, alias?: string): TableToken {
  return alias ? { expr: name, alias } : { expr: name }
}

export function innerJoin(joined: TableToken, condition: QueryToken): TableToken {
  return { ...joined, join: 'inner join', p: [condition] }
}

/** Keeps the rows of the tables before it that have no partner. */
export function leftJoin(joined: TableToken, condition: QueryToken): TableToken {
  return { ...joined, join: 'left outer join', p: [condition] }
}
