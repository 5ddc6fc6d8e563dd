// Filters limit what a map loads. They stay on its columns until they are cleared.

import { moment } from '../../../common/moment'
import { isNull } from '../../../common/values'
import { plainText } from '../../../common/texts'
import type { Database } from '../../database/database'
import { op, sql } from '../../database/query'
import type { QueryObject, QueryToken } from '../../database/query'
import { copyForMap } from '../loading/copyQuery'
import type { RowSet } from '../rowSet'

export type FilterValue = unknown

/** The form in which filters also travel. */
export interface Filter {
  v: string | readonly unknown[]
  /** Rows that fit any of the filters with this mark are enough. */
  or: boolean
  /** The text is read with operators, ranges and wildcards. */
  qbe: boolean
}

const IS_NULL = '!'

export function addFilter(
  map: RowSet,
  name: string,
  value: FilterValue,
  or?: boolean,
  qbe?: boolean,
): Filter | undefined {
  const data = map.columnsData.get(name)
  if (!data) return undefined
  const filter = { v: toText(map, name, value), or: or === true, qbe: qbe !== false || isNull(value) }
  data.filters.push(filter)
  return filter
}

export function clearFilters(map: RowSet, name?: string): void {
  const cleared = name === undefined ? [...map.columnsData.values()] : [map.columnsData.get(name)]
  for (const data of cleared) if (data) data.filters = []
}

export function getAllFilterConditions(
  map: RowSet,
  name: string,
  or: boolean,
  store?: Database,
): QueryToken[] {
  const filters = map.columnsData.get(name)?.filters.filter((filter) => filter.or === or) ?? []
  return filters.flatMap((filter) => map.createCondition(name, filter, store) ?? [])
}

export function applyFilters(map: RowSet, query: QueryObject, store = map.dataStore): void {
  const alternatives = { where: [] as QueryToken[], having: [] as QueryToken[] }
  for (const name of map.schema?.columns.keys() ?? []) {
    if (!map.columnsData.get(name)?.filters.length) continue
    // A condition on an aggregate applies to groups of rows.
    const token = map.getSelectToken(name)
    const part = token && store?.compiler.useAggregateFunctions(token) ? 'having' : 'where'
    addConditions(query, part, map.getAllFilterConditions(name, false, store))
    alternatives[part].push(...map.getAllFilterConditions(name, true, store))
  }
  for (const part of ['where', 'having'] as const)
    if (alternatives[part].length > 0)
      addConditions(query, part, [alternatives[part].reduce((left, right) => op('or', left, right))])
}

export function filterBy(map: RowSet, condition: string, queryIndex: number): void {
  const query = map.query && copyForMap(map.query)
  if (!query) return
  // Other maps may use the same query, so it is copied.
  map.replaceQuery(query)
  let target: QueryObject = query
  for (let i = 0; i < queryIndex && target.union; i++) target = target.union
  addConditions(target, 'where', [sql(`(${condition})`)])
}

function addConditions(
  query: QueryObject,
  part: 'where' | 'having',
  conditions: readonly QueryToken[],
): void {
  if (conditions.length > 0) query[part] = [...(query[part] ?? []), ...conditions]
}

function toText(map: RowSet, name: string, value: FilterValue): Filter['v'] {
  if (isNull(value)) return IS_NULL
  const column = map.schema?.columns.get(name)
  // Dates mean the days and times of this session, wherever the filter is read.
  const withText = (one: unknown): unknown =>
    one instanceof Date || moment.isMoment(one) ? column?.valueToString(one, map.app) : one
  return Array.isArray(value) ? value.map(withText) : plainText(withText(value))
}
