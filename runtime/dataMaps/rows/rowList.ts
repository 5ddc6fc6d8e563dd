// Adds rows to a map and removes them.

import type { RowSet } from '../rowSet'
import type { DataRow, RowValues } from '../dataRow'
import { invisibleBefore } from '../loading/pageLoading'

export interface AddOptions {
  /** The place among all rows. Without it the row is added at the end. */
  index?: number
  /** The place among the visible rows. Without it, `index` decides. */
  position?: number
}

export function add(map: RowSet, data: DataRow | RowValues, options: AddOptions = {}): DataRow {
  const row = map.createRow(data)
  const { index = indexInPages(map, options.position) } = options
  const { position = index === undefined ? undefined : index - invisibleBefore(map, index) } = options
  row.datamap = map
  row.initDefaults()
  // In a counted list, the end lies behind the places of all pages.
  const isMore =
    index === undefined ? !map.loadingData && !map.dataPagingPreCount : map.rows[index] !== undefined
  if (index === undefined) map.rows.push(row)
  else putInto(map.rows, row, index)
  if (isMore) map.pages.noteInserted(index ?? map.rows.length - 1)
  map.rowMaps.add(row)
  if (row.isVisible()) map.updateElementsVisibleRow(row, position === undefined ? {} : { position })
  return row
}

/**
 * In a counted list, a row comes to the same place among all rows as in the list: the pages that are still missing have
 * places in both.
 */
function indexInPages(map: RowSet, position: number | undefined): number | undefined {
  const next = map.dataPagingPreCount && position !== undefined ? map.uiRows[position] : undefined
  return next && map.rows.indexOf(next)
}

export function insert(map: RowSet, data: DataRow | RowValues, options?: AddOptions): DataRow {
  const row = map.createRow(data)
  // A row that the caller has made already has the values that it should have.
  if (row !== data) row.initDefaults(true)
  map.add(row, options)
  row.inserted = true
  return row
}

export function remove(map: RowSet, row: DataRow): void {
  const index = map.rows.indexOf(row)
  if (index >= 0) {
    map.rows.splice(index, 1)
    if (row.deleted && !row.inserted) map.pages.noteGone(row.intProps.wasInserted ? undefined : index)
    map.pages.noteRemoved(index)
  }
  map.rowMaps.remove(row)
  map.updateElementsInvisibleRow(row)
}

/** The row's changes are stored, but it still knows them. The database may have it further on in the order of the list now. */
export function noteOrder({ datamap, originalValues }: DataRow): void {
  if (datamap?.pages.sortBy?.some(({ column }) => originalValues?.has(column))) datamap.pages.noteGone()
}

/** Adds places for rows that aren't loaded yet. Without a value in each of them, a long array is slow. */
export function stretch(rows: (DataRow | undefined)[], length: number): void {
  const { length: old } = rows
  if (length <= old) return
  rows.length = length
  rows.fill(undefined, old)
}

/** Puts the row into an empty place. If the place is taken, the rows from there on move. */
export function putInto(rows: (DataRow | undefined)[], row: DataRow, index: number): void {
  if (rows[index]) rows.splice(index, 0, row)
  else rows[index] = row
}
