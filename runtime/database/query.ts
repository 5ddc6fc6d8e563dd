// The form of a query for every kind of database: a record that names tables, columns, functions and values. A
// `Database` turns it into the SQL of its dialect. A query also holds the values of one call, so a function makes it
// anew for each call; it is never a constant of a module.

import type { DataType } from '../values/convert'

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
  /** The first table stands alone. Each later one is joined, or only listed when it has no `join`. */
  from?: TableToken[]
  /** All conditions must hold. Those with an aggregate go to `having`. */
  where?: QueryToken[]
  /** Plain columns beside aggregates are grouped by themselves, and needn't stand here. */
  group?: QueryToken[]
  having?: QueryToken[]
  order?: QueryToken[]
  /** Greatest number of rows. */
  top?: QueryToken
  /** Number of rows to skip. */
  offset?: QueryToken
  distinct?: boolean
  /** Nobody else can change the rows until the transaction ends. `besidesKeys`: where possible, others may refer to them. */
  locked?: boolean | 'besidesKeys'
  /** Another select whose rows are added. Order, top and offset of the first query apply to all rows. */
  union?: UnionQuery

  /** Table that an insert, update or delete writes to. */
  table?: string
  /** The table's namespace. The phone's database has none. */
  schema?: string
  alias?: string
  /** Columns that an update gives of the rows that it has changed. */
  returning?: QueryToken[]
  /** A select whose rows are inserted. */
  subquery?: QueryObject
  /** The column that the database counts up in an insert. The result brings its new value. */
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
  /** Makes the token a column of the table with this alias. Empty: of the only table, or the first one. */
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
  /** A value that the calling code passes in. */
  locVar?: unknown
  /** The token's name in the result. */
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

/** `from`: alias of the column's table. It can be left out when there is only one table. */
export function field(name: string, from = ''): QueryToken {
  return { expr: name, from }
}

/** An operator with its operands. Without operands it stands between its neighbours in a list. */
export function op(name: string, ...operands: QueryToken[]): QueryToken {
  return operands.length > 0 ? { expr: name, op: true, p: operands } : { expr: name, op: true }
}

/**
 * A function by its name in the function table: "count", "lower", "now". "hour", "getDate" and the like read a moment in the app's
 * own time zone, which its sessions have as `locale = new Locale('Europe/Rome')`, or in that of the database's server. A phone's
 * database follows the phone, and a company's PostgreSQL only `compiler.timeZone`. Databases of other kinds tell the time that
 * their columns hold, which is in UTC or that of the place.
 */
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
export function as<const Alias extends string>(
  token: QueryToken,
  alias: Alias,
): QueryToken & { readonly alias: Alias } {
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

/** Joins the table, and keeps rows of the earlier tables that have no partner in it. */
export function leftJoin(joined: TableToken, condition: QueryToken): TableToken {
  return { ...joined, join: 'left outer join', p: [condition] }
}

/** A number, a text in quotes, a word that stands for a value, or the beginning of a comment. */
const FIXED = /^[\s(]*(?:--|(?:-?[\d.]+(?:e[-+]?\d+)?|'(?:[^']|'')*'|null|true|false)[\s)]*$)/i

/** Whether the token is the same for all rows, or a comment. It needs no grouping, and orders nothing. */
export function isConstant(token: QueryToken): boolean {
  const { expr, from, asPar, clientRef } = token
  if ('locVar' in token || asPar || clientRef) return true
  return expr !== undefined && from === undefined && FIXED.test(String(expr))
}
