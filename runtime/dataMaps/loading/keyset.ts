// Loads pages by key: each page begins after the last row of the one before, whatever has been inserted meanwhile.

import { isNull } from '../../../common/values'
import { dataMapLists } from '../../values/runtime'
import type { Database } from '../../database/database'
import { as, asc, fn, op, sql } from '../../database/query'
import type { QueryObject, QueryToken } from '../../database/query'
import type { DataType } from '../../values/convert'
import { orderOperand } from './copyQuery'
import type { DataColumn } from '../dataColumn'
import type { RowSet } from '../rowSet'
import type { DataRow, RowValues } from '../dataRow'
import type { LoadResult } from './loading'

/** The database keeps values of these types more exactly than JavaScript does. */
const INEXACT: ReadonlySet<DataType | undefined> = new Set(['dt', 'ti', 'f', 'd'])
/** A company's whole numbers may have more digits than JavaScript keeps. */
const INEXACT_ELSEWHERE: ReadonlySet<DataType | undefined> = new Set([...INEXACT, 'i', 'ai'])
const EXACT = 'exact_'

export interface Key {
  column: DataColumn
  operand: QueryToken
  isDescending: boolean
}

/**
 * Adds columns until no two rows are equal in the order. Otherwise the database could swap equal rows between two
 * pages.
 */
export function completeOrder(map: RowSet, query: QueryObject): void {
  const columns = map.schema?.getColumns() ?? []
  // The parts of a union may have the same keys.
  const identifying = query.union ? [] : columns.filter(({ pk }) => pk)
  // The direction is always written. Only then do all databases put nulls in the same place.
  const order = (query.order ?? []).map((token) => (token.order ? token : asc(token)))
  for (const column of identifying.length > 0
    ? identifying
    : columns.filter((known) => known.isComparable())) {
    const token = map.getSelectToken(column.name)
    const operand = token && orderOperand(token, query)
    if (!operand || order.some((known) => isSame(known, token) || isSame(known, operand))) continue
    order.push(asc(operand))
  }
  if (order.length > 0) query.order = order
}

/** Adds the columns that tell where a page ends. */
export function selectExactKeys(map: RowSet, query: QueryObject, store: Database | undefined): void {
  const inexact = store?.isForeign ? INEXACT_ELSEWHERE : INEXACT
  for (const { column, operand } of keysOf(map, query))
    if (inexact.has(column.datatype)) query.select?.push(as(fn('exactText', operand), EXACT + column.index))
}

/** The query of the next page. `last`: the last row of the page before; without it the first page is read. */
export function continueAfter(
  map: RowSet,
  query: QueryObject,
  store: Database,
  last: RowValues | undefined,
  limit: number,
): QueryObject {
  if (query.type !== 's') throw new Error("Paging mode 'keyset' not supported with query by string")
  if (!query.order?.length) throw new Error("Paging mode 'keyset' not supported with query without order by")
  const page = { ...query, top: sql(limit) }
  if (!last) return page
  const keys = keysOf(map, query)
  const condition = conditionAfter(keys, last, store)
  const start = startOf(keys, last, store)
  // When the last row has the last possible value in every column, nothing can follow it.
  const where = [...(start ? [start] : []), condition ?? op('=', sql(1), sql(0))]
  return { ...page, where: [...(query.where ?? []), ...where] }
}

/** Says again where the page begins in the first column. By this an index finds it, which it can't by alternatives. */
function startOf([key, second]: readonly Key[], last: RowValues, store: Database): QueryToken | null {
  if (!key || !second) return null
  const { column, operand, isDescending } = key
  const value = last[column.name]
  // Nulls follow in ascending order.
  if (isNull(value) || (!isDescending && canBeNull(column))) return null
  return op(isDescending ? '<=' : '>=', operand, literal(column, value, store))
}

/** The values of the last row that the next page needs, as exactly as the database has them. */
export function lastKeys(
  map: RowSet,
  query: QueryObject,
  result: LoadResult,
  last: Pick<DataRow, 'getColumn'>,
): RowValues | undefined {
  if (map.dataPagingMode !== dataMapLists.dataPagingModes.keyset) return undefined
  const read = 'affectedRows' in result ? result.rows.at(-1) : undefined
  return Object.fromEntries(
    keysOf(map, query).map(({ column }) => {
      const exact = read?.[EXACT + column.index]
      return [column.name, exact ?? last.getColumn(column.name)]
    }),
  )
}

function keysOf(map: RowSet, query: QueryObject): Key[] {
  return (query.order ?? []).map((token) => {
    const key = findKey(map, query, token)
    if (!key)
      throw new Error("Paging mode 'keyset' not supported without all order fields also in select list")
    return key
  })
}

/** The selected column by which the query's rows are ordered. */
export function findKey(map: RowSet, { select = [] }: QueryObject, token: QueryToken): Key | undefined {
  const isPosition = token.from === undefined && /^\d+$/.test(String(token.expr))
  const item = isPosition ? select[Number(token.expr) - 1] : select.find((known) => isSame(token, known))
  const column = item && map.schema?.columns.get(String(item.alias ?? item.expr))
  if (!item || !column) return undefined
  const { alias: _alias, ...operand } = item
  return { column, operand, isDescending: token.order === 'd' }
}

/** True for rows that come after the last one: equal in some first columns, and further on in the next column. */
function conditionAfter(keys: readonly Key[], last: RowValues, store: Database): QueryToken | undefined {
  const alternatives: QueryToken[] = []
  for (let count = keys.length; count > 0; count--) {
    const next = isAfter(keys[count - 1]!, last, store)
    if (!next) continue
    const equal = keys.slice(0, count - 1).map((key) => isEqual(key, last, store))
    alternatives.push([...equal, next].reduce((left, right) => op('and', left, right)))
  }
  return alternatives.length > 0 ? alternatives.reduce((left, right) => op('or', left, right)) : undefined
}

function isAfter(
  { column, operand, isDescending }: Key,
  last: RowValues,
  store: Database,
): QueryToken | null {
  const value = last[column.name]
  // Nulls come last in ascending order, and first in descending order.
  if (isNull(value)) return isDescending ? op('is not null', operand) : null
  const comparison = op(isDescending ? '<' : '>', operand, literal(column, value, store))
  return !isDescending && canBeNull(column) ? op('or', comparison, op('is null', operand)) : comparison
}

function canBeNull({ nullable, pk }: DataColumn): boolean {
  return nullable && !pk
}

function isEqual({ column, operand }: Key, last: RowValues, store: Database): QueryToken {
  const value = last[column.name]
  if (isNull(value)) return op('is null', operand)
  const text = literal(column, value, store)
  // An equality of floats is written with a rounding, so it would miss the exact value.
  if (column.datatype === 'f') return op('and', op('>=', operand, text), op('<=', operand, text))
  return op('=', operand, text)
}

function literal(column: DataColumn, value: unknown, store: Database): QueryToken {
  const isExact = INEXACT.has(column.datatype) && !(value instanceof Date)
  return sql(isExact ? store.toSql(value) : column.toSql(value, store))
}

/** Whether both mean the same expression. An order may also use the name that the expression has in the result. */
function isSame(ordered: QueryToken, selected: QueryToken): boolean {
  if (ordered.from === undefined && !ordered.p && ordered.expr === selected.alias) return true
  // A query has dozens of columns, and most differ by their names already.
  if (ordered.expr !== selected.expr) return false
  if (isColumn(ordered) && isColumn(selected)) return ordered.from === selected.from
  return plain(ordered) === plain(selected)
}

function isColumn({ from }: QueryToken): boolean {
  return from !== undefined
}

function plain({ alias: _alias, order: _order, ...token }: QueryToken): string {
  return JSON.stringify(token)
}
