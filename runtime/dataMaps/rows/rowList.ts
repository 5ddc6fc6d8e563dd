// Adds and removes rows, both in the map and in its list of visible rows.

import type { DataMap } from '../dataMap'
import type { DataRow, RowValues } from '../dataRow'
import { invisibleBefore } from '../loading/pageLoading'
import { removeElementsAfter } from '../shown/placement'

export interface AddOptions {
  /** The place among all rows. Without it the row is added at the end. */
  index?: number
  /** The place among the visible rows. Without it, `index` decides. */
  position?: number
}

export function add(map: DataMap, data: DataRow | RowValues, options: AddOptions = {}): DataRow {
  const row = map.createRow(data)
  const { index, position = index === undefined ? undefined : index - invisibleBefore(map.rows, index) } =
    options
  row.datamap = map
  row.initDefaults()
  const isMore = index === undefined ? !map.loadingData : map.rows[index] !== undefined
  if (index === undefined) map.rows.push(row)
  else putInto(map.rows, row, index)
  if (isMore) map.pages.noteInserted(index ?? map.rows.length - 1)
  map.rowMaps.add(row)
  if (row.isVisible()) map.updateElementsVisibleRow(row, position === undefined ? {} : { position })
  return row
}

export function insert(map: DataMap, data: DataRow | RowValues, options?: AddOptions): DataRow {
  const row = map.createRow(data)
  // A row that the caller has made already has the values that it should have.
  if (row !== data) row.initDefaults(true)
  map.add(row, options)
  row.inserted = true
  return row
}

export function remove(map: DataMap, row: DataRow): void {
  const index = map.rows.indexOf(row)
  if (index >= 0) {
    map.rows.splice(index, 1)
    map.pages.noteRemoved(index)
  }
  map.rowMaps.remove(row)
  map.updateElementsInvisibleRow(row)
}

export function showRow(map: DataMap, row: DataRow, { position }: AddOptions = {}): void {
  const { uiRows, row: current } = map
  const place = position === undefined || position < 0 ? uiRows.length : position
  putInto(uiRows, row, place)
  row.uiProps.lastPosition = place
  map.rowGroups.add(row)
  // Free elements are on the screen, after those of the present rows and in their own order.
  const cached = uiRows.at(-1) === row ? map.takeCachedElement(row) : undefined
  if (cached) row.attachElement(cached)
  else row.updateElement()
  if (map.loadingData) return
  if (!row.inPagination()) removeElementsAfter(map, row.position)
  map.updateMoreRows()
  map.addElementsData(row)
  if (map.count === 1) map.position = 0
  else if (map.row !== current) map.row?.updateElement()
}

export function unshowRow(map: DataMap, row: DataRow): void {
  const { position } = row
  if (position < 0) return
  const { row: current } = map
  map.rowUpdates.cancel(row)
  if (!map.loadingData) map.removeElementsData(row)
  map.uiRows.splice(position, 1)
  row.removeElement()
  map.rowGroups.remove(row)
  if (!map.loadingData) {
    map.setPosition()
    if (map.row !== current) map.row?.updateElement()
    if (map.pageSize > 0 && position < map.pageLimit) {
      map.updatePageLimit()
      // The next row has moved up into the shown part of the list, and needs an element.
      const last = map.uiRows[map.pageLimit - 1]
      if (last && !last.hasElement()) last.updateElement()
    }
  }
  map.rowUpdates.noteEnd()
  map.fireOnDataChange()
}

/** Puts the row into an empty place. If the place is taken, the rows from there on move. */
function putInto(rows: (DataRow | undefined)[], row: DataRow, index: number): void {
  if (rows[index]) rows.splice(index, 0, row)
  else rows[index] = row
}
