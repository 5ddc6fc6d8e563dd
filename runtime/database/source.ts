// A table as a query sees it: a token for each of its columns, so that the compiler knows the names.

import { field, innerJoin, leftJoin, op, table } from './query'
import type { QueryToken, TableToken } from './query'
import type { TableDefinition } from './schema/definition'

const TABLE = Symbol('table')

export type Source<T extends TableDefinition = TableDefinition> = {
  readonly [F in T['fields'][number] as F['name']]: QueryToken & { readonly expr: F['name'] }
} & { readonly [TABLE]: TableToken }

type NameIn<Token> = Token extends { readonly alias: infer Alias extends string }
  ? Alias
  : Token extends { readonly expr: infer Column extends string }
    ? Column
    : string

/** A row of the result. The compiler knows the names of the selected columns. */
export type RowOf<Token> = { readonly [Name in NameIn<Token>]: unknown }

/** `alias`: names the table where a query has several. */
export function source<const T extends TableDefinition>(definition: T, alias = ''): Source<T> {
  const columns = definition.fields.map(({ name }) => [name, field(name, alias)])
  const from = { [TABLE]: table(definition.name, alias) }
  return Object.assign(Object.fromEntries(columns), from) as Source<T>
}

/** All columns, in the order of the table. */
export function columnsIn(from: object): QueryToken[] {
  return Object.values(from) as QueryToken[]
}

export function tableOf(from: { readonly [TABLE]: TableToken }): TableToken {
  return from[TABLE]
}

/** Joins the table. Both columns must be equal. */
export function join(from: { readonly [TABLE]: TableToken }, own: QueryToken, other: QueryToken): TableToken {
  return innerJoin(from[TABLE], op('=', own, other))
}

/** Joins the table too, but keeps rows without a partner. */
export function joinIfThere(
  from: { readonly [TABLE]: TableToken },
  own: QueryToken,
  other: QueryToken,
): TableToken {
  return leftJoin(from[TABLE], op('=', own, other))
}
