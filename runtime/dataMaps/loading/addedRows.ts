// Adds the rows of a result to a map. Those of a further page come to its place, but for rows that the map has already.

import { compareValues, isRounded } from '../../../common/values'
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
  const { page, dataStore: store, pagingCount = 0 } = options
  const { app } = map
  // Nobody sees the rows before all are added, so the work can be done in pieces.
  const pieces = app.sync?.isServer ? app.application.longWork.begin(app) : undefined
  const brought: DataRow[] = []
  let unset: readonly string[] | undefined
  for (let i = 0; i < count; i++) {
    if (pieces?.isOver()) await pieces.next()
    if (isLate()) return { last: undefined, taken: 0 }
    const read = map.getResultRow(result, i, store)
    brought.push(read instanceof DataRow ? read : newRow(map, read, (unset ??= unsetColumns(map, result))))
  }
  const rows = page > 0 ? missingRows(map, brought) : brought
  const isEnd = count < map.dataPageSize && map.dataPagingMode !== dataMapLists.dataPagingModes.none
  const first = page > 0 ? makePlaces(map, page, rows.length, isEnd) : undefined
  for (const [i, row] of rows.entries()) {
    if (pieces?.isOver()) await pieces.next()
    if (isLate()) return { last: undefined, taken: 0 }
    map.add(row, first && { index: first.index + i, position: first.position + i, hasPlace: true })
  }
  const uncounted = pagingCount - map.rows.length
  // Rows may have gone since they were counted.
  if (uncounted > 0 && !isEnd)
    for (const list of [map.rows, map.uiRows]) stretch(list, list.length + uncounted)
  return { last: brought.at(-1), taken: rows.length }
}

/**
 * The rows that the list hasn't yet. The database brings others again when the app has stored a new row, or has changed one so that
 * it belongs further down.
 */
function missingRows(map: RowSet, brought: DataRow[]): DataRow[] {
  const columns = map.schema?.getColumns() ?? []
  const [key, ...others] = columns.filter(({ pk }) => pk).map(({ name }) => name)
  if (key === undefined) return brought
  const keyOf = (row: DataRow): unknown => {
    const value = row.getColumn(key)
    // Each page looks at all rows, and most have a single key. Writing it as JSON would take most of the time.
    if (others.length === 0 && !(value instanceof Date)) return value
    return JSON.stringify([value, ...others.map((name) => row.getColumn(name))])
  }
  // What hooks have worked out isn't known of a row that has just come.
  const selected = columns.filter(({ name }) => map.getSelectToken(name))
  const compared = map.pages.areMixed ? [] : selected.length > 0 ? selected : columns
  // A company's records may have keys that are the same once they are rounded.
  const isOneRecord = (row: DataRow): boolean =>
    map.hasRecordsOnce && ![key, ...others].some((name) => isRounded(row.getColumn(name)))
  const keys = new Set(brought.map(keyOf))
  const present = new Map<unknown, DataRow>()
  // The list may have a million places, most of them empty. Its iterator would take longer.
  for (const row of map.rows) if (row && keys.has(keyOf(row))) present.set(keyOf(row), row)
  return brought.filter((row) => {
    const known = present.get(keyOf(row))
    // What the database has added to a new row isn't known here, nor what others have changed since.
    if (!known || known.intProps.wasInserted || isOneRecord(row)) return !known
    // A list of orders with their lines has several rows with the same key, which differ in the others.
    // Its changes may be stored already, and the list not know that yet.
    return compared.some(({ name }) =>
      [known.getOriginalValue(name), known.getColumn(name)].every(
        (value) => !compareValues(value, row.getColumn(name)),
      ),
    )
  })
}

/**
 * Gives the page as many free places as it has rows for them, and says where they begin. Others that it had come to the end of the
 * list, unless nothing is missing there. `isEnd`: no page comes after it.
 */
function makePlaces(
  map: RowSet,
  page: number,
  count: number,
  isEnd: boolean,
): { index: number; position: number } {
  const { rows, uiRows, pages } = map
  const index = pages.start(page)
  const position = placeOfPage(map, index)
  const present = rows.slice(index, isEnd ? undefined : pages.start(page + 1))
  const free = present.filter((row) => !row).length
  const mayGrow = !isEnd && !map.isPageLoaded(pages.pageOf(rows.length))
  replaceFree(rows, index, free, count)
  replaceFree(uiRows, position, free, count)
  if (mayGrow) for (const list of [rows, uiRows]) stretch(list, list.length + free - count)
  pages.setPlaces(page, present.length - free + count)
  return { index, position }
}

/** Takes away so many free places from there on, and puts `count` others there. */
function replaceFree(list: (DataRow | undefined)[], start: number, free: number, count: number): void {
  stretch(list, start)
  const others: DataRow[] = []
  let end = start
  for (let left = free; left > 0 && end < list.length; end++) {
    const row = list[end]
    if (row) others.push(row)
    else left--
  }
  // Most pages have just the places that they need, and a long list takes its time for a splice.
  if (others.length === 0 && end - start === count) return
  list.splice(start, end - start, ...Array.from({ length: count }, () => undefined), ...others)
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
