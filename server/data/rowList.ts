// Rows come into a map and leave it, and among the visible ones they come and go as well.

import type { DataMap } from './dataMap'
import type { DataRow, RowValues } from './dataRow'
import { invisibleBefore } from './pageLoading'
import { removeElementsAfter } from './placement'

export interface AddOptions {
  /** Place among all rows; without it the end. */
  index?: number
  /** Place among the visible rows; without it that of `index`. */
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
  // A row that the caller made has the values that he wants.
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
  // Those that wait stand on the screen in their order, behind the rows that are there already.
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
      // The row that has moved up into the page needs an element.
      const last = map.uiRows[map.pageLimit - 1]
      if (last && !last.hasElement()) last.updateElement()
    }
  }
  map.rowUpdates.noteEnd()
  map.fireOnDataChange()
}

/** Fills an empty place, or makes room before the row that has it. */
function putInto(rows: (DataRow | undefined)[], row: DataRow, index: number): void {
  if (rows[index]) rows.splice(index, 0, row)
  else rows[index] = row
}
