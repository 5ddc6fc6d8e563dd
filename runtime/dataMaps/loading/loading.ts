// Loads the rows of a map: all of them (`FullLoad`), or those of one data page (`PageLoad`). README.md in this folder tells what
// happens when loads, saves and people meet.

import type { Database } from '../../database/database'
import type { StatementResult } from '../../database/driver'
import type { QueryObject } from '../../database/query'
import { toError } from '../../errors/exceptions'
import { dataMapLists } from '../../values/runtime'
import type { DataRow, RowValues } from '../dataRow'
import type { RowSet } from '../rowSet'
import type { GivenCriteria } from '../searching/sorting'
import { endSearch } from '../searching/textSearch'
import { addRows, handOver } from './addedRows'
import type { NewRows } from './addedRows'
import { copyQuery } from './copyQuery'
import type { PageRange } from './dataPages'
import { FullLoad } from './fullLoad'
import { lastKeys } from './keyset'
import { completeSelect } from './loadQuery'
import { PageLoad } from './pageLoad'
import { fullLoadEnded } from './pageLoading'
import { sortTexts } from './textOrder'

const { dataPagingModes } = dataMapLists
export type PagingMode = (typeof dataPagingModes)['none' | 'offset' | 'keyset']

export interface LoadOptions {
  /** The data page to load; 0 loads everything. */
  page?: number
  /**
   * Loads again what is loaded already. A list that asks for the same again has at least as many rows as its user had scrolled
   * through. When that fails, it keeps its rows, unless he has no right to them any more. After new filters he may still be far
   * below the first rows, until the app sets the `scrollTop` of what scrolls to 0.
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
  /** The load sets it: the rows that it has added. The app or its user may have added others meanwhile. */
  added?: readonly DataRow[]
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

/** The steps in which a load of all rows differs from one of a page. */
export interface RunningLoad {
  readonly map: RowSet
  readonly options: RunningOptions
  /** Something else has changed the list meanwhile, so that it has no use for the rows. */
  readonly isLate: boolean
  begin(): void
  read(query: QueryObject): Promise<LoadResult>
  /** Finds out which of the rows the list hasn't yet, and makes room for them. `isEnd`: no page comes after them. */
  place(brought: DataRow[], isEnd: boolean): NewRows
  /** Shows what has come. Without a failure, the rows are there. */
  end(failure?: Error): void
}

export async function load(map: RowSet, given: LoadOptions): Promise<void> {
  const { page = 0 } = given
  const options = { ...given, page, ...(page > 0 && map.searched?.filters && { isSearch: true }) }
  for (let busy; (busy = map.findLoading());) await fullLoadEnded(busy)
  const running = map.pages.getLoading(page)
  if (running) await map.hooks.wait(running)
  else if (page > 0) {
    if (!map.pages.isLoaded(page)) await map.pages.noteLoading(page, run(new PageLoad(map, options)))
  } else if (!map.loaded || options.reload) {
    if (!options.isSearch) endSearch(map)
    await run(new FullLoad(map, options))
  }
}

async function run(load: RunningLoad): Promise<void> {
  const { map, options } = load
  let failure: Error | undefined
  try {
    takeOptions(map, options)
    load.begin()
    await bringRows(load)
  } catch (thrown) {
    failure = toError(thrown)
  }
  try {
    load.end(failure)
  } catch (thrown) {
    failure ??= toError(thrown)
  }
  // Nobody waits any more for rows that come too late.
  if (!failure || load.isLate) return
  map.fireOnError(failure, { source: 'load' })
  throw failure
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

async function bringRows(load: RunningLoad): Promise<void> {
  const { map, options } = load
  if (!options.dataStore || !map.goodDataStore(options.dataStore)) options.dataStore = map.dataStore
  const store = options.dataStore
  map.needReload = false
  map.elapsedTimes = undefined
  map.clientRefs.attach()
  const query = copyQuery(map.searched?.query ?? map.query ?? {})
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
  const result = sortTexts(map, query, await load.read(query), store)
  map.app.application.observer.markObservers()
  if (load.isLate) return
  map.checkSchema(result, store)
  const brought = countOf(map, result, options)
  const added = handOver(load, result) ?? (await addRows(load, result, brought))
  if (!added || load.isLate) return
  const { last, taken } = added
  const keys = last && lastKeys(map, query, result, last)
  map.pages.note(options.page, { brought, taken, lastKeys: keys })
  map.elapsedTimes = 'affectedRows' in result ? result.times : result.elapsedTimes
  map.loaded = true
  await map.hooks.run(() => map.fireAfterLoad(options))
}

/** How many rows of the result the map takes. All pages together have no more than `maxRows`. */
function countOf(map: RowSet, result: LoadResult, { range }: RunningOptions): number {
  const found = map.getResultCount(result)
  if (map.maxRows <= 0) return found
  return Math.min(found, Math.max(map.maxRows - (range?.from ?? 0), 0))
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
