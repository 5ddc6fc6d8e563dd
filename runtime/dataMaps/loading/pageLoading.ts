// Loads a result page by page, as the list or the app's code needs the rows.

import type { Database } from '../../database/database'
import { dataMapLists } from '../../values/runtime'
import { sql } from '../../database/query'
import type { QueryObject } from '../../database/query'
import { toError } from '../../errors/exceptions'
import { inBackground } from '../../errors/inBackground'
import type { RowSet } from '../rowSet'
import type { DataRow } from '../dataRow'
import { continueAfter } from './keyset'
import type { LoadOptions, LoadResult } from './loading'

const { none, offset, keyset } = dataMapLists.dataPagingModes
const NO_PAGING = 'Attempt to load a page without dataPagingMode'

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

export async function fullLoadEnded(map: RowSet): Promise<void> {
  try {
    await map.hooks.wait(map.pages.fullLoadEnded())
  } catch (thrown) {
    map.fireOnError(toError(thrown), { source: 'load' })
    throw thrown
  }
}

export function isPageLoaded(map: RowSet, page: number): boolean {
  if (map.dataPagingMode === none) return map.loaded
  return map.pages.isLoaded(page) || map.pages.endBefore(page)
}

export async function loadPage(map: RowSet, page: number): Promise<number> {
  if (map.isPageLoaded(page)) return 0
  if (map.dataPagingMode === none) throw new Error(NO_PAGING)
  if (page > 0 && map.dataPagingMode === keyset && !map.pages.get(page - 1)) {
    await map.loadPage(page - 1)
    if (map.isPageLoaded(page)) return 0
  }
  await map.load({ page })
  return map.pages.get(page)?.brought ?? 0
}

export async function loadNextPage(map: RowSet): Promise<number> {
  if (map.dataPagingMode === none) throw new Error(NO_PAGING)
  for (;;) {
    const page = map.pages.firstMissing
    const brought = await map.loadPage(page)
    // Nobody is helped by a page that only has rows which the list has already.
    if (brought === 0 || map.pages.get(page)?.taken !== 0) return brought
  }
}

export async function getRow(map: RowSet, index: number): Promise<DataRow | undefined> {
  if (!map.rows[index]) await map.loadPage(map.pages.pageOf(index))
  return map.rows[index]
}

/** Runs the action when the row at that place is loaded. That may be at once. */
export function whenLoaded(map: RowSet, position: number, action: () => void): void {
  if (map.uiRows[position] || map.dataPagingMode === none || map.count === 0) {
    action()
    return
  }
  inBackground(map.app, async () => {
    await map.getRow(indexOf(map, position))
    action()
  })
}

/** How many loaded rows before the index aren't visible. */
export function invisibleBefore({ rows, uiRows }: RowSet, index: number): number {
  if (rows.length === uiRows.length) return 0
  let count = 0
  for (let i = 0; i < index; i++) if (rows[i]?.isVisible() === false) count++
  return count
}

/** The page to which a place in the list belongs. */
export function pageOfPosition(map: RowSet, position: number): number {
  return map.dataPagingMode === none ? 0 : map.pages.pageOf(indexOf(map, position))
}

/** Where a place in the list is among all rows. */
export function indexOf(map: RowSet, position: number): number {
  if (map.rows.length === map.uiRows.length) return position
  let index = position
  for (let i = 0; i <= index && i < map.rows.length; i++) if (map.rows[i]?.isVisible() === false) index++
  return index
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
