// Adds rows to a map and removes them.

import type { RowSet } from '../rowSet'
import type { DataRow, RowValues } from '../dataRow'
import { indexOf, invisibleBefore, putInto } from './places'

export interface AddOptions {
  /** The place among all rows. Without it the row is added at the end. */
  index?: number
  /** The place among the visible rows. Without it, `index` decides. */
  position?: number | undefined
  /** The row takes the empty place there, which a load has made for it. */
  hasPlace?: boolean
}

export function add(map: RowSet, data: DataRow | RowValues, options: AddOptions = {}): DataRow {
  const row = map.createRow(data)
  const { index = indexInPages(map, options.position) } = options
  const { position = index === undefined ? undefined : index - invisibleBefore(map, index) } = options
  row.datamap = map
  row.initDefaults()
  // Other lists that show the documents have no place for those of a page.
  const hasPlace = options.hasPlace
    ? index !== undefined && index < map.length && !map.rows[index]
    : map.loadingData
  if (!hasPlace) map.pages.noteInserted(index ?? map.rows.length)
  putInto(map.rows, row, index, hasPlace)
  map.rowMaps.add(row)
  if (row.isVisible()) map.updateElementsVisibleRow(row, { position, hasPlace })
  return row
}

/**
 * In a counted list, a row comes to the same place among all rows as in the list: the pages that are still missing have
 * places in both.
 */
function indexInPages(map: RowSet, position: number | undefined): number | undefined {
  if (!map.dataPagingPreCount || position === undefined || position >= map.uiRows.length) return undefined
  const next = map.uiRows[position]
  return next ? map.rows.indexOf(next) : indexOf(map, position)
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
    map.pages.noteRemoved(index)
  }
  map.rowMaps.remove(row)
  map.updateElementsInvisibleRow(row)
}
