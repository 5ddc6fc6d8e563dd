// Gives expressions the values that they have in PostgreSQL. There, the type of a column also decides how it is computed
// and compared; other databases don't do that, or less of it, so these rules do.

import { DATA_TYPE_CLASSES } from '../../values/convert'
import type { DataType } from '../../values/convert'
import { fn, list, sql, value } from '../query'
import type { QueryToken } from '../query'
import type { FieldDefinition } from '../schema/definition'

/** The definition of the column that a token names. */
export type ColumnFinder = (token: QueryToken) => FieldDefinition | undefined

/** All operands of these have one type. */
const COMPARISONS: ReadonlySet<unknown> = new Set('=,<>,<,>,<=,>=,in,not in,coalesce,nullValue'.split(','))

/** What these functions give. */
const POINTS: ReadonlyMap<unknown, DataType> = new Map([
  ...['now', 'nowts'].map((name) => [name, 'dt'] as const),
  ...['today', 'toDate', 'getDate'].map((name) => [name, 'da'] as const),
  ...['time', 'toTime', 'getTime'].map((name) => [name, 'ti'] as const),
])
/** These give one of the values that they get. */
const KEEPS_TYPE: ReadonlySet<unknown> = new Set(['max', 'min', 'coalesce', 'nullValue'])

/**
 * These compute with whole numbers where the cloud would take decimal ones. Each has an expression that takes its
 * place.
 */
const DECIMAL_OPERATIONS: ReadonlyMap<unknown, string> = new Map([
  ['/', 'divideDecimals'],
  ['%', 'decimalRemainder'],
])

/** These give a decimal number when their operand is one. */
const KEEPS_DECIMALS: ReadonlySet<unknown> = new Set(
  '+ - * / % sum min max abs int ceil floor coalesce nullValue if'.split(' '),
)

/** Writes the operator in the way that the types of its columns ask for. */
export function applyColumnTypes(token: QueryToken, findColumn: ColumnFinder): QueryToken {
  const { expr, p = [] } = token
  if (countCompared(token) > 0) return compareAsColumn(token, findColumn)
  const operation = DECIMAL_OPERATIONS.get(expr)
  if (!operation || !p.some((operand) => isDecimal(operand, findColumn))) return token
  return { ...token, expr: operation, op: false, funct: true }
}

/** Lets a value that is written to a column, or compared with one, take the column's type. */
export function typeAsColumn(token: QueryToken, findColumn: ColumnFinder): QueryToken {
  const written = token.field === undefined ? undefined : findColumn({ expr: token.field, from: '' })
  return written ? asColumn(token, written.datatype) : compareAsColumn(token, findColumn)
}

function compareAsColumn(token: QueryToken, findColumn: ColumnFinder): QueryToken {
  const { p = [] } = token
  const count = countCompared(token)
  const datatype = typeAmong(p.slice(0, count), findColumn)
  if (!datatype) return token
  return { ...token, p: p.map((operand, i) => (i < count ? asColumn(operand, datatype) : operand)) }
}

/**
 * How many operands are compared with each other, from the first one. In a list such as "day between 1 and 2 or name = 3" these
 * are the column and its range.
 */
export function countCompared({ expr, p = [] }: QueryToken): number {
  if (COMPARISONS.has(expr)) return p.length
  const isRange = expr === undefined && String(p[1]?.expr).endsWith('between')
  return isRange ? p.findIndex((operand) => operand.expr === 'and') + 2 : 0
}

/** The type of the first operand that has one. */
function typeAmong(operands: readonly QueryToken[], findColumn: ColumnFinder): DataType | undefined {
  for (const operand of operands) {
    const { from, expr, p = [] } = operand
    const other = KEEPS_TYPE.has(expr) ? typeAmong(p, findColumn) : POINTS.get(expr)
    const type = from === undefined ? other : findColumn(operand)?.datatype
    if (type) return type
  }
  return undefined
}

/** Converts what an insert or update writes to the form that the column has on the cloud. */
export function applyWrittenType(
  token: QueryToken,
  { datatype }: FieldDefinition,
  scale: number,
): QueryToken {
  const written = token.locVar ?? token.value
  // The column converts a text by itself, if that is possible.
  if (typeof written === 'string') return asColumn(token, datatype)
  if (typeof written === 'boolean' && DATA_TYPE_CLASSES[datatype] === 'text') return value(String(written))
  const bare = { ...token, field: undefined }
  if (datatype === 'd') return fn('round', bare, value(scale))
  const isWhole = datatype === 'i' || datatype === 'ai'
  return isWhole && mayBeFraction(token, written)
    ? list(sql('round('), bare, sql(')'))
    : asColumn(token, datatype)
}

function mayBeFraction({ p, subquery, from }: QueryToken, written: unknown): boolean {
  if (typeof written === 'number') return !Number.isInteger(written)
  return p !== undefined || subquery !== undefined || from !== undefined
}

/** A moment becomes a day or a time where the column holds such. */
function asColumn(token: QueryToken, datatype: DataType): QueryToken {
  const isPoint = DATA_TYPE_CLASSES[datatype] === 'dateTime'
  return isPoint && token.dt === undefined && token.from === undefined && !token.p
    ? { ...token, dt: datatype }
    : token
}

function isDecimal(token: QueryToken, findColumn: ColumnFinder): boolean {
  const { expr, p = [], dt } = token
  if (dt === 'd' || findColumn(token)?.datatype === 'd') return true
  if (expr !== undefined && !KEEPS_DECIMALS.has(expr)) return false
  // The first operand of "if" is its condition, and doesn't count.
  return (expr === 'if' ? p.slice(1) : p).some((operand) => isDecimal(operand, findColumn))
}
