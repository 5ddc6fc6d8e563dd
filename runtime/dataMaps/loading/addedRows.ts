// Adds the rows of a result to a map. Those of a further page come to its place, but for rows that the map has already.

import { compareValues } from '../../../common/values'
import { dataMapLists } from '../../values/runtime'
import { DataRow } from '../dataRow'
import type { RowValues } from '../dataRow'
import { stretch } from '../rows/rowList'
import type { RowSet } from '../rowSet'
import type { LoadResult, RunningOptions } from './loading'
import { invisibleBefore } from './pageLoading'

/** Adds the first rows of the result. Gives the last of them, and how many the list has taken. */
export async function addRows(
  map: RowSet,
  result: LoadResult,
  count: number,
  options: RunningOptions,
  isLate: () => boolean,
): Promise<{ last: DataRow | undefined; taken: number }> {
  const { page, dataStore: store, pagingCount } = options
  const start = map.pages.start(page)
  const firstPosition = page > 0 ? placeOfPage(map, start) : 0
  let unset: readonly string[] | undefined
  let row: DataRow | undefined
  let taken = 0
  const isPresent = page > 0 ? presentRows(map) : undefined
  const { app } = map
  // Nobody sees the rows before all are added, so the work can be done in pieces.
  const pieces = app.sync?.isServer ? app.application.longWork.begin(app) : undefined
  for (let i = 0; i < count; i++) {
    if (pieces?.isOver()) await pieces.next()
    const read = map.getResultRow(result, i, store)
    if (isLate()) return { last: row, taken }
    row = read instanceof DataRow ? read : newRow(map, read, (unset ??= unsetColumns(map, result)))
    if (isPresent?.(row)) continue
    map.add(row, page > 0 ? { index: start + taken, position: firstPosition + taken, page } : undefined)
    taken++
  }
  if (page > 0) dropUnused(map, page, firstPosition)
  if (pagingCount !== undefined && pagingCount > map.rows.length) {
    stretch(map.uiRows, map.uiRows.length + pagingCount - map.rows.length)
    stretch(map.rows, pagingCount)
  }
  // Rows may have gone since they were counted. Then nothing comes after the last page.
  if (count < map.dataPageSize && map.dataPagingMode !== dataMapLists.dataPagingModes.none)
    dropEmptyEnd(map, start + taken)
  return { last: row, taken }
}

/**
 * Finds out whether the list has a record already. The database brings it again when the app has stored a new row, or has
 * changed one so that it belongs further down.
 */
function presentRows(map: RowSet): (row: DataRow) => boolean {
  const columns = map.schema?.getColumns() ?? []
  const [key, ...others] = columns.filter(({ pk }) => pk).map(({ name }) => name)
  const keyOf = (row: DataRow): unknown => {
    const value = row.getColumn(key!)
    // Each page looks at all rows, and most have a single key. Writing it as JSON would take most of the time.
    if (others.length === 0 && !(value instanceof Date)) return value
    return JSON.stringify([value, ...others.map((name) => row.getColumn(name))])
  }
  // What hooks have worked out isn't known of a row that has just come.
  const selected = columns.filter(({ name }) => map.getSelectToken(name))
  const compared = map.pages.areMixed ? [] : selected.length > 0 ? selected : columns
  const present = new Map<unknown, DataRow>()
  // The list may have a million places, most of them empty.
  if (key !== undefined) for (const row of map.rows) if (row) present.set(keyOf(row), row)
  return (row) => {
    const known = key === undefined ? undefined : present.get(keyOf(row))
    if (!known) return false
    // A list of orders with their lines has several rows with the same key, which differ in the others. What the database
    // has added to a new row isn't known here.
    return (
      known.intProps.wasInserted === true ||
      compared.every(({ name }) => compareValues(known.getOriginalValue(name), row.getColumn(name)))
    )
  }
}

/**
 * The page has brought fewer rows than it had places. The free ones go, so that the next page follows without a gap. The list
 * gets as many at its end again, unless nothing more can come there. `position`: where the page begins among the visible rows.
 */
function dropUnused(map: RowSet, page: number, position: number): void {
  const { rows, uiRows, pages } = map
  const [start, end] = [pages.start(page), pages.start(page + 1)]
  const mayGrow = !map.isPageLoaded(pages.pageOf(rows.length))
  // The last page may have places that the list has never had.
  const beyond = Math.max(end - rows.length, 0)
  const unused = removeFree(rows, start, end - beyond)
  pages.move(page, -unused - beyond)
  // A list that was sorted anew has its free places elsewhere, and may have fewer.
  for (let left = unused; left > 0; left--) {
    const free = uiRows.indexOf(undefined, position)
    if (free < 0) break
    uiRows.splice(free, 1)
  }
  if (mayGrow) for (const list of [rows, uiRows]) stretch(list, list.length + unused)
}

/** Where the rows of a page belong in the list. */
function placeOfPage(map: RowSet, start: number): number {
  const { uiRows } = map
  if (map.isInLoadOrder) return start - invisibleBefore(map, start)
  // When the list is sorted in another way than the pages, the missing rows stand at its end.
  const empty = uiRows.findIndex((row) => !row)
  return empty < 0 ? uiRows.length : empty
}

function newRow(map: RowSet, read: RowValues, unset: readonly string[]): DataRow {
  for (const name of unset) read[name] = undefined
  const row = map.createRow()
  row.takeValues(read)
  return row
}

/** Columns that the result lacks. They get their defaults. */
function unsetColumns(map: RowSet, result: LoadResult): string[] {
  if (!('affectedRows' in result)) return []
  const present = new Set(Object.keys(result.rows[0] ?? {}).map((name) => name.toLowerCase()))
  return [...(map.schema?.columns.values() ?? [])]
    .filter(({ name, unbound }) => unbound && !present.has(name.toLowerCase()))
    .map(({ name }) => name)
}

/** Takes away the free places after the last page. */
function dropEmptyEnd({ rows, uiRows }: RowSet, end: number): void {
  const count = removeFree(rows, end, rows.length)
  removeFree(uiRows, 0, uiRows.length, count)
}

/** Takes away up to `most` free places before `end`, the last ones first. Gives their number. */
function removeFree(rows: (DataRow | undefined)[], start: number, end: number, most = Infinity): number {
  let count = 0
  for (let index = end - 1; index >= start && count < most; index--)
    if (!rows[index]) {
      rows.splice(index, 1)
      count++
    }
  return count
}
