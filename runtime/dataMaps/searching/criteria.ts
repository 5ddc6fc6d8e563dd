// Conditions over several columns, joined in any way. They come from programs outside, and travel as JSON.

import { sameKey } from '../../../common/ids'
import { plainText } from '../../../common/texts'
import { compareValues, isNull } from '../../../common/values'
import type { Database } from '../../database/database'
import { op, sql } from '../../database/query'
import type { QueryToken } from '../../database/query'
import type { DataRow } from '../dataRow'
import type { RowSet } from '../rowSet'
import { compareColumn } from './sorting'

/** Texts are found in any letter case, but `eq` and its relatives take them exactly. */
export const OPERATORS = [
  'eq',
  'gt',
  'ge',
  'lt',
  'le',
  'in',
  'same',
  'contains',
  'startswith',
  'endswith',
] as const
export type Operator = (typeof OPERATORS)[number]

export interface Comparison {
  readonly column: string
  readonly is: Operator
  /** A value of the column, or a text that it can read. `in` has a list of them. */
  readonly value: unknown
}

export type Criteria =
  | { readonly all: readonly Criteria[] }
  | { readonly any: readonly Criteria[] }
  | { readonly not: Criteria }
  | Comparison

const SIGNS = { gt: '>', ge: '>=', lt: '<', le: '<=' } as const
const PATTERNS = {
  same: (text: string) => text,
  contains: (text: string) => `%${text}%`,
  startswith: (text: string) => `${text}%`,
  endswith: (text: string) => `%${text}`,
} as const

/** Dates as texts, in the way of their columns. The day that begins at a moment is another one in other time zones. */
export function writeDates(map: RowSet, criteria: Criteria): Criteria {
  if ('not' in criteria) return { not: writeDates(map, criteria.not) }
  if ('all' in criteria) return { all: criteria.all.map((part) => writeDates(map, part)) }
  if ('any' in criteria) return { any: criteria.any.map((part) => writeDates(map, part)) }
  const column = map.schema?.columns.get(criteria.column)
  const write = (one: unknown): unknown => (one instanceof Date ? column?.valueToString(one, map.app) : one)
  const { value } = criteria
  return { ...criteria, value: Array.isArray(value) ? value.map(write) : write(value) }
}

/** `isNot`: the condition for all other rows. Those without a value are among them. */
export function toCondition(map: RowSet, criteria: Criteria, store: Database, isNot = false): QueryToken {
  if ('not' in criteria) return toCondition(map, criteria.not, store, !isNot)
  if ('column' in criteria) return compare(map, criteria, store, isNot)
  const isAll = 'all' in criteria
  const parts = isAll ? criteria.all : criteria.any
  // All of nothing are true, any of nothing is not.
  if (parts.length === 0) return op('=', sql(isAll === isNot ? 0 : 1), sql(1))
  return parts
    .map((part) => toCondition(map, part, store, isNot))
    .reduce((left, right) => op(isAll === isNot ? 'or' : 'and', left, right))
}

function compare(
  map: RowSet,
  { column: name, is, value }: Comparison,
  store: Database,
  isNot: boolean,
): QueryToken {
  const column = map.schema?.columns.get(name)
  const selected = map.getSelectToken(name)
  if (!column || !selected) throw new Error(`There is no column ${name} to look for`)
  const operand = column.getOperand(selected, store)
  const read = (one: unknown): unknown => column.stringToValue(one, map.app)
  if (is === 'in') {
    const list = value as unknown[]
    const known = list.filter((one) => !isNull(read(one)))
    const hasNull = known.length < list.length
    // SQL finds no row outside a list that is empty or holds a null.
    if (hasNull || known.length === 0) {
      const any: Criteria[] = known.length > 0 ? [{ column: name, is, value: known }] : []
      if (hasNull) any.push({ column: name, is: 'eq', value: null })
      return toCondition(map, { any }, store, isNot)
    }
  }
  const condition = (): QueryToken => {
    if (is === 'eq') return column.holds(operand, read(value), store)
    if (is === 'in') return op('in', operand, sql(column.toSql((value as unknown[]).map(read), store)))
    if (is in SIGNS) {
      const sought = read(value)
      // The database may know the moment more exactly than the value does. What comes after it begins a millisecond later.
      if (column.datatype === 'dt' && sought instanceof Date && (is === 'gt' || is === 'le'))
        return op(is === 'gt' ? '>=' : '<', operand, sql(column.toSql(new Date(sought.getTime() + 1), store)))
      return op(SIGNS[is as keyof typeof SIGNS], operand, sql(column.toSql(sought, store)))
    }
    const pattern = PATTERNS[is as keyof typeof PATTERNS](String(value).replaceAll(/[%_\\]/g, '\\$&'))
    return op('like escaped', operand, sql(store.toSql(pattern)))
  }
  if (!isNot) return condition()
  if (is === 'eq' && isNull(value)) return op('is not null', operand)
  return op('or', op('not', condition()), op('is null', operand))
}

const ORDER_TESTS = {
  gt: (order: number) => order > 0,
  ge: (order: number) => order >= 0,
  lt: (order: number) => order < 0,
  le: (order: number) => order <= 0,
} as const
const TEXT_TESTS = {
  same: (text: string, sought: string) => text === sought,
  contains: (text: string, sought: string) => text.includes(sought),
  startswith: (text: string, sought: string) => text.startsWith(sought),
  endswith: (text: string, sought: string) => text.endsWith(sought),
} as const

/** Whether a database would find the row, for rows that come from elsewhere. */
export function fits(map: RowSet, criteria: Criteria, row: DataRow): boolean {
  if ('not' in criteria) return !fits(map, criteria.not, row)
  if ('all' in criteria) return criteria.all.every((part) => fits(map, part, row))
  if ('any' in criteria) return criteria.any.some((part) => fits(map, part, row))
  const { column: name, is, value } = criteria
  const column = map.schema?.columns.get(name)
  if (!column) throw new Error(`There is no column ${name} to look for`)
  const held = row.getColumn(name)
  const isSame = (one: unknown): boolean => {
    const read = column.stringToValue(one, map.app)
    // As texts, all moments of a second would be the same.
    return compareValues(held, read) || (!(held instanceof Date) && sameKey(held, read))
  }
  if (is === 'eq') return isSame(value)
  if (is === 'in') return (value as unknown[]).some(isSame)
  if (isNull(held)) return false
  if (is in ORDER_TESTS)
    return ORDER_TESTS[is as keyof typeof ORDER_TESTS](
      compareColumn(held, column.stringToValue(value, map.app)),
    )
  const [text, sought] = [held, value].map((one) => plainText(one).toLowerCase()) as [string, string]
  return TEXT_TESTS[is as keyof typeof TEXT_TESTS](text, sought)
}
