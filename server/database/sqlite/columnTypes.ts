// SQLite's columns don't give their type to what is computed from them or compared with them. These rules do it in
// their place, so that an expression has the value that it has on the cloud.

import { DATA_TYPE_CLASSES } from '../../session/convert'
import type { DataType } from '../../session/convert'
import { fn, value } from '../query'
import type { QueryToken } from '../query'
import type { FieldDefinition } from '../schema/definition'

/** The definition of the column that a token names. */
export type ColumnFinder = (token: QueryToken) => FieldDefinition | undefined

const COMPARISONS: ReadonlySet<unknown> = new Set(['=', '<>', '<', '>', '<=', '>='])

/** What computes with whole numbers unless it is told that they are decimal ones, with what takes its place. */
const DECIMAL_OPERATIONS: ReadonlyMap<unknown, string> = new Map([
  ['/', 'divideDecimals'],
  ['%', 'decimalRemainder'],
])

/** What gives a decimal number for a decimal number. */
const KEEPS_DECIMALS: ReadonlySet<unknown> = new Set(
  '+ - * / % sum min max abs int ceil floor coalesce nullValue if'.split(' '),
)

/** The operator with its operands as the types of their columns ask for it. */
export function applyColumnTypes(token: QueryToken, findColumn: ColumnFinder): QueryToken {
  const { expr, p = [] } = token
  if (COMPARISONS.has(expr)) {
    const column = p.map(findColumn).find((found) => found !== undefined)
    return column ? { ...token, p: p.map((operand) => typed(operand, column.datatype)) } : token
  }
  const operation = DECIMAL_OPERATIONS.get(expr)
  if (!operation || !p.some((operand) => isDecimal(operand, findColumn))) return token
  return { ...token, expr: operation, op: false, funct: true }
}

/** What an insert or update writes, as the column holds it on the cloud. */
export function applyWrittenType(
  token: QueryToken,
  { datatype }: FieldDefinition,
  scale: number,
): QueryToken {
  // A text is converted by the column itself, if it can be.
  if (datatype !== 'd' || typeof (token.locVar ?? token.value) === 'string') return typed(token, datatype)
  return fn('round', { ...token, field: undefined }, value(scale))
}

function typed(token: QueryToken, datatype: DataType): QueryToken {
  const isPoint = DATA_TYPE_CLASSES[datatype] === 'dateTime'
  return isPoint && token.dt === undefined && token.from === undefined && !token.p
    ? { ...token, dt: datatype }
    : token
}

function isDecimal(token: QueryToken, findColumn: ColumnFinder): boolean {
  const { expr, p = [], dt } = token
  if (dt === 'd' || findColumn(token)?.datatype === 'd') return true
  if (expr !== undefined && !KEEPS_DECIMALS.has(expr)) return false
  // The first operand is the condition.
  return (expr === 'if' ? p.slice(1) : p).some((operand) => isDecimal(operand, findColumn))
}
