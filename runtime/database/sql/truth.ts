// For databases in which a condition isn't a value, and a value isn't a condition.

import type { FunctionTable } from './functions'
import { fn, op, sql } from '../query'
import type { QueryToken } from '../query'

export const CONNECTIVES: ReadonlySet<unknown> = new Set(['and', 'or', 'not'])
const CONDITIONS: ReadonlySet<unknown> = new Set(
  `and, or, not, =, <>, <, >, <=, >=, like, not like, like escaped, not like escaped, is null, is not null, in, not in,
exists`.split(/,\s+/),
)

/** A column, a value or a function holds when it gives 1. */
export function asCondition(token: QueryToken, functions: FunctionTable): QueryToken {
  const { expr, from, funct, asPar, p } = token
  if (expr === undefined && p?.length === 1) return { ...token, p: [asCondition(p[0]!, functions)] }
  const isValue =
    from !== undefined || asPar || 'locVar' in token || (funct && functions.get(String(expr))?.op === false)
  return isValue ? op('=', token, sql(1)) : token
}

/** A condition gives 1 or 0. */
export function asValue(token: QueryToken): QueryToken {
  const { alias, order, field, ...condition } = token
  if (token.from !== undefined || !token.p?.length || !CONDITIONS.has(token.expr)) return token
  return {
    ...fn('if', condition, sql(1), sql(0)),
    ...(alias !== undefined && { alias }),
    ...(order && { order }),
    ...(field !== undefined && { field }),
  }
}
