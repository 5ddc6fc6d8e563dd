// Copies a query for one load. The load adds filters, order and values, which the next one must not find.

import { isConstant } from '../../database/query'
import type { QueryObject, QueryToken, TableToken } from '../../database/query'

/** Copies the structure. Values may be objects of the app, and are shared. */
export function copyQuery<Q extends QueryObject>(query: Q): Q {
  const copy: Q = { ...query }
  for (const part of ['select', 'where', 'group', 'having', 'order', 'custom'] as const)
    if (query[part]) copy[part] = query[part].map(copyToken)
  if (query.from) copy.from = query.from.map(copyTable)
  if (query.top) copy.top = copyToken(query.top)
  if (query.offset) copy.offset = copyToken(query.offset)
  if (query.union) copy.union = copyQuery(query.union)
  if (query.subquery) copy.subquery = copyQuery(query.subquery)
  return copy
}

/** A copy for a map's own changes. The conditions stay the same objects, by which a collection recognises its filters. */
export function copyForMap(query: QueryObject): QueryObject {
  return { ...copyQuery(query), ...(query.where ? { where: [...query.where] } : {}) }
}

export function copyToken(token: QueryToken): QueryToken {
  const copy = { ...token }
  if (token.p) copy.p = token.p.map(copyToken)
  if (token.subquery) copy.subquery = copyQuery(token.subquery)
  return copy
}

/**
 * What orders the query's rows by a selected column. In a union only the column's name in the result can do that. None for a
 * value that is the same in all rows: it orders nothing, and databases refuse it.
 */
export function orderOperand(selected: QueryToken, query: QueryObject | undefined): QueryToken | undefined {
  const { alias, ...operand } = copyToken(selected)
  if (query?.union) return { expr: alias ?? operand.expr! }
  return isConstant(operand) ? undefined : operand
}

function copyTable(table: TableToken): TableToken {
  return table.p ? { ...table, p: table.p.map(copyToken) } : { ...table }
}
