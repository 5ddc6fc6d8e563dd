// The list of visible rows. Rows come and go here with their elements.

import type { DataMap } from '../dataMap'
import type { DataRow } from '../dataRow'
import { putInto } from '../rows/rowList'
import type { AddOptions } from '../rows/rowList'
import { removeElementsAfter } from './placement'

export function showRow(map: DataMap, row: DataRow, { position, hasPlace }: AddOptions = {}): void {
  const { uiRows, row: current } = map
  const place = position === undefined || position < 0 ? uiRows.length : position
  putInto(uiRows, row, place, hasPlace)
  row.uiProps.lastPosition = place
  if (!map.useWindow) map.rowGroups.add(row)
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
    const isInPages = !map.useWindow && map.pageSize > 0 && position < map.pageLimit
    // The next row has moved up into the shown part of the list, and needs an element, or its group a footer. The new
    // position may let the list grow, but only from there on.
    if (isInPages) map.uiRows[map.pageLimit - 1]?.updateElement()
    map.setPosition()
    if (map.row !== current) map.row?.updateElement()
    if (map.useWindow) map.listWindow.update()
    else if (isInPages) map.updatePageLimit()
  }
  map.rowUpdates.noteEnd()
  map.fireOnDataChange()
}
