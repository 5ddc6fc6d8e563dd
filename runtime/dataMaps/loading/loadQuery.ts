// What a load asks its database.

import type { Database } from '../../database/database'
import { sql } from '../../database/query'
import type { QueryObject } from '../../database/query'
import { dataMapLists } from '../../values/runtime'
import type { RowSet } from '../rowSet'
import { isSameOrder } from '../searching/sorting'
import { completeOrder, continueAfter, selectExactKeys } from './keyset'
import type { LoadOptions, LoadResult, RunningOptions } from './loading'

const { none, offset, keyset } = dataMapLists.dataPagingModes

/** Adds the filters and the order. */
export function completeSelect(map: RowSet, query: QueryObject, options: RunningOptions): void {
  map.applyFilters(query, options.dataStore)
  map.pages.sortBy ??= map.sortBy
  const order = map.getSortConditions(map.pages.sortBy)
  if (order.length > 0) {
    query.order = order
    options.clientSort = !isSameOrder(map.pages.sortBy, map.sortBy)
  }
  const isKeyset = map.dataPagingMode === keyset
  if (isKeyset && query.union) throw new Error("Paging mode 'keyset' not supported with union")
  if (map.dataPagingMode !== none) completeOrder(map, query)
  if (isKeyset) selectExactKeys(map, query, options.dataStore)
  if (map.maxRows > 0) query.top ??= sql(map.maxRows)
  if (options.offset) query.offset ??= sql(options.offset)
}

/** Runs the query in the map's paging mode. If all rows are counted, `options.pagingCount` gets their number. */
export async function execQuery(map: RowSet, query: QueryObject, options: LoadOptions): Promise<LoadResult> {
  const { dataStore: store = map.dataStore, page = 0 } = options
  if (Object.keys(query).length === 0) throw new Error('Unable to load data without query')
  if (!store) throw new Error(`${map.name ?? 'The data map'} has no database to load from`)
  const result = await runPage(map, query, options, store)
  const mustCount = map.dataPagingMode !== none && map.dataPagingPreCount && page === 0
  if (mustCount) options.pagingCount ??= await map.calcRowCount(query, store)
  return result
}

export async function calcRowCount(map: RowSet, query: QueryObject, store = map.dataStore): Promise<number> {
  const parameters: unknown[] = []
  const { order: _order, ...unordered } = query
  return store!.countRows(store!.createSqlStatement(unordered, parameters), parameters)
}

function runPage(
  map: RowSet,
  query: QueryObject,
  { page = 0, lastRow, range = map.pages.range(page) }: LoadOptions,
  store: Database,
): Promise<LoadResult> {
  const parameters: unknown[] = []
  const { from, to, isAnew } = range
  const limit = to - from
  if (map.dataPagingMode === offset) {
    if (query.top !== undefined || query.offset !== undefined || query.type !== 's') {
      const text = store.createSqlStatement(query, parameters)
      return store.queryOffsetPaging({ sql: text, parameters, limit, offset: from })
    }
    const ofPage = { ...query, top: sql(limit), offset: sql(from) }
    return store.executeSQL(store.createSqlStatement(ofPage, parameters), true, parameters)
  }
  const asked =
    map.dataPagingMode === keyset
      ? continueAfter(
          map,
          query,
          store,
          page > 0 && !isAnew ? (lastRow ?? map.pages.get(page - 1)?.lastKeys) : undefined,
          limit,
        )
      : query
  return store.executeSQL(store.createSqlStatement(asked, parameters), true, parameters)
}
