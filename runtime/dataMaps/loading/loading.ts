// Loading a map: a full load replaces all rows, a page load adds those of one data page.

import type { Database } from '../../database/database'
import type { StatementResult } from '../../database/driver'
import { sql } from '../../database/query'
import type { QueryObject } from '../../database/query'
import { dataMapLists } from '../../values/runtime'
import { toError } from '../../errors/exceptions'
import { addRows } from './addedRows'
import { copyQuery } from './copyQuery'
import type { PageRange } from './dataPages'
import type { RowSet } from '../rowSet'
import type { DataRow, RowValues } from '../dataRow'
import { fullLoadEnded } from './pageLoading'
import { ReplacedRows } from './replacedRows'
import { completeOrder, lastKeys, selectExactKeys } from './keyset'
import { stretch } from '../rows/rowList'
import { sortTexts } from './textOrder'
import { isSameOrder } from '../searching/sorting'
import type { GivenCriteria } from '../searching/sorting'

const { dataPagingModes } = dataMapLists
export type PagingMode = (typeof dataPagingModes)['none' | 'offset' | 'keyset']

/** A page also comes while somebody stores one record after the other. */
const MOST_READS = 4

export interface LoadOptions {
  /** The data page to load; 0 loads everything. */
  page?: number
  /**
   * Loads again what is loaded already. A list that asks for the same stays as long as its user has scrolled it. When that fails, it
   * keeps its rows, unless he has no right to them any more. After new filters he may still be far below the first rows, until
   * the app sets the `scrollTop` of what scrolls to 0.
   */
  reload?: boolean
  /** It looks for a text that somebody has typed, or loads again what such a search has found. Any other full load ends the search. */
  isSearch?: boolean
  maxRows?: number
  orderBy?: GivenCriteria
  groupBy?: GivenCriteria
  preCount?: boolean
  pagingMode?: PagingMode
  pageSize?: number
  /** Values of the last row before this page, in the sorted columns. Needed when that row isn't loaded here. */
  lastRow?: RowValues
  /** Which records the page reads. Needed when the pages beside it aren't loaded here. */
  range?: PageRange
  /** The number of all rows, if the caller knows it. */
  pagingCount?: number
  /** Rows of the result to skip. */
  offset?: number
  /** The database for this load alone. */
  dataStore?: Database
  /** The load sets it when no query has run. */
  skip?: boolean
  /** The load sets it when the database couldn't sort the rows. */
  clientSort?: boolean
  /**
   * Takes the rows of the result, so that the map needn't make any. Gives the last one. It isn't called when the map has
   * to sort them.
   */
  takeRows?: (result: StatementResult, store: Database) => RowValues | undefined
}

/** The result of a load: rows from a database, or a map whose rows are finished. */
export type LoadResult = StatementResult | RowSet

/** The options of a load while it runs. */
export type RunningOptions = LoadOptions & { page: number }

export async function load(map: RowSet, given: LoadOptions): Promise<void> {
  const { page = 0 } = given
  const options = { ...given, page, ...(page > 0 && map.endSearch && { isSearch: true }) }
  for (let busy; (busy = map.findLoading());) await fullLoadEnded(busy)
  const running = map.pages.getLoading(page)
  if (running) await map.hooks.wait(running)
  else if (page > 0) {
    if (!map.pages.isLoaded(page)) await map.pages.noteLoading(page, run(map, options))
  } else if (!map.loaded || options.reload) await run(map, options)
}

async function run(map: RowSet, options: RunningOptions): Promise<void> {
  const isPage = options.page > 0
  if (!isPage && !options.isSearch) {
    map.endSearch?.()
    map.searchedQuery = undefined
  }
  const { fullLoads } = map.pages
  const { source } = map
  // A load is late when the list shows something else by now. A page is also late when all rows were loaded anew: it is
  // there already, or will be asked for again.
  const isLate = (): boolean => map.source !== source || (isPage && fullLoads !== map.pages.fullLoads)
  let replaced: ReplacedRows | undefined
  let failure: Error | undefined
  try {
    takeOptions(map, options)
    if (isPage) map.pages.begin(map.dataPageSize)
    else replaced = startFullLoad(map)
    map.pages.noteRange(options.page, (options.range ??= map.pages.range(options.page)))
    await bringRows(map, options, isLate, replaced)
  } catch (thrown) {
    failure = toError(thrown)
    if (!isPage && !isLate()) {
      map.loaded = false
      replaced?.bringBack(failure)
    }
  }
  replaced?.close()
  try {
    if (isLate()) return
    if (!isPage) map.loadingData = false
    map.showLoaded(isPage)
  } catch (thrown) {
    failure ??= toError(thrown)
  } finally {
    // This must happen even after a failure, or the next load would wait for ever.
    if (!isPage) map.pages.endFullLoad()
  }
  if (!failure) return
  map.fireOnError(failure, { source: 'load' })
  throw failure
}

export function getResultCount(result: LoadResult): number {
  return 'affectedRows' in result ? result.rows.length : result.length
}

export function getResultRow(
  map: RowSet,
  result: LoadResult,
  index: number,
  store = map.dataStore,
): DataRow | RowValues {
  if (!('affectedRows' in result)) return result.rows[index]!
  return store!.getRow(result, index, map.schema)
}

/** For a query written as text, only the result tells the columns. */
export function checkSchema(map: RowSet, result: LoadResult, store = map.dataStore): void {
  if (map.schema && map.schema.columns.size > 0) return
  if (!('affectedRows' in result) || !store) return
  const selected = new Set(map.query?.select?.map(({ alias, expr }) => alias ?? expr))
  map.schema = {
    p: store
      .getColumnsDefByResult(result)
      .map((column) => ({ ...column, unbound: !selected.has(column.name) })),
  }
  // Somebody may have made rows before.
  const { rowClass } = map
  if (rowClass) for (const column of map.schema?.columns.values() ?? []) column.defineClassProperty(rowClass)
}

function takeOptions(map: RowSet, options: LoadOptions): void {
  const { maxRows = -1, orderBy, groupBy, preCount, pagingMode, pageSize } = options
  if (maxRows >= 0) map.maxRows = maxRows
  if (orderBy !== undefined) map.orderBy = orderBy
  if (groupBy !== undefined) map.groupBy = groupBy
  if (preCount !== undefined) map.dataPagingPreCount = preCount
  if (!pagingMode) return
  map.dataPagingMode = pagingMode
  if (pageSize !== undefined) map.dataPageSize = pageSize
}

function startFullLoad(map: RowSet): ReplacedRows {
  map.loadingData = true
  map.reuseElements()
  return new ReplacedRows(map)
}

async function bringRows(
  map: RowSet,
  options: RunningOptions,
  isLate: () => boolean,
  replaced?: ReplacedRows,
): Promise<void> {
  if (!options.dataStore || !map.goodDataStore(options.dataStore)) options.dataStore = map.dataStore
  const store = options.dataStore
  map.needReload = false
  map.elapsedTimes = undefined
  if (options.page === 0) map.clientRefs.begin()
  map.clientRefs.attach()
  const query = copyQuery(map.searchedQuery ?? map.query ?? {})
  map.clientRefs.resolve(query)
  if (await map.hooks.run(() => map.fireBeforeLoad(query, options))) {
    options.skip = true
    await map.hooks.run(() => map.fireAfterLoad(options))
    return
  }
  options.clientSort = map.sortBy.length > 0
  if (query.type === 's') completeSelect(map, query, options)
  // The hook may have added references to the query.
  map.clientRefs.resolve(query)
  replaced?.compare(query, options)
  const result = sortTexts(map, query, await readRecords(map, query, options), store)
  map.app.application.observer.markObservers()
  if (isLate()) return
  replaced?.pass()
  map.checkSchema(result, store)
  const brought = countOf(map, result, options)
  const handed = handOver(map, result, options)
  const { last, taken } = handed
    ? { last: handed, taken: brought }
    : await addRows(map, result, brought, options, isLate)
  if (isLate()) return
  const keys = last && lastKeys(map, query, result, last)
  map.pages.note(options.page, { brought, taken, lastKeys: keys })
  map.elapsedTimes = 'affectedRows' in result ? result.times : result.elapsedTimes
  map.loaded = true
  await map.hooks.run(() => map.fireAfterLoad(options))
}

/** What the app stores while a further page is being read may have moved its records. Then it is read again. */
async function readRecords(
  map: RowSet,
  query: QueryObject,
  options: RunningOptions,
  readsLeft = MOST_READS,
): Promise<LoadResult> {
  const result = await map.execQuery(query, options)
  const { page, range } = options
  if (page === 0 || !range || !map.pages.hasMoved(range) || readsLeft <= 1) return result
  options.range = { ...map.pages.range(page), ...(range.isAnew && { from: 0, isAnew: true }) }
  map.pages.noteRange(page, options.range)
  return readRecords(map, query, options, readsLeft - 1)
}

function completeSelect(map: RowSet, query: QueryObject, options: RunningOptions): void {
  map.applyFilters(query, options.dataStore)
  map.pages.sortBy ??= map.sortBy
  const order = map.getSortConditions(map.pages.sortBy)
  if (order.length > 0) {
    query.order = order
    options.clientSort = !isSameOrder(map.pages.sortBy, map.sortBy)
  }
  const isKeyset = map.dataPagingMode === dataPagingModes.keyset
  if (isKeyset && query.union) throw new Error("Paging mode 'keyset' not supported with union")
  if (map.dataPagingMode !== dataPagingModes.none) completeOrder(map, query)
  if (isKeyset) selectExactKeys(map, query, options.dataStore)
  if (map.maxRows > 0) query.top ??= sql(map.maxRows)
  if (options.offset) query.offset ??= sql(options.offset)
}

/** Gives the rows to the caller who wants them himself, and the last one back. The map only knows their number. */
function handOver(
  map: RowSet,
  result: LoadResult,
  { takeRows, clientSort, dataStore: store, page, pagingCount = 0 }: RunningOptions,
): Pick<DataRow, 'getColumn'> | undefined {
  if (!takeRows || !store || clientSort || !('affectedRows' in result) || result.rows.length === 0)
    return undefined
  const last = takeRows(result, store)
  if (page === 0)
    for (const rows of [map.rows, map.uiRows]) stretch(rows, Math.max(result.rows.length, pagingCount))
  return last && { getColumn: (name) => last[name] }
}

/** How many rows of the result the map takes. All pages together have no more than `maxRows`. */
function countOf(map: RowSet, result: LoadResult, { range }: RunningOptions): number {
  const found = map.getResultCount(result)
  if (map.maxRows <= 0) return found
  return Math.min(found, Math.max(map.maxRows - (range?.from ?? 0), 0))
}
