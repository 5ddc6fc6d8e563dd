// The list of visible rows. Rows come and go here with their elements.

import { RemElem } from '../../view/remElem'
import type { DataMap } from '../dataMap'
import type { DataRow } from '../dataRow'
import { putInto } from '../rows/places'
import type { AddOptions } from '../rows/rowList'
import { showInElement } from './keptElements'
import { removeElementsAfter } from './listPaging'

export function showRow(map: DataMap, row: DataRow, { position, hasPlace }: AddOptions = {}): void {
  const { uiRows, row: current } = map
  const place = position === undefined || position < 0 ? uiRows.length : position
  putInto(uiRows, row, place, hasPlace)
  row.uiProps.lastPosition = place
  if (!map.useWindow) map.rowGroups.add(row)
  showInElement(map, row)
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
    map.updatePageLimit()
  }
  map.rowUpdates.noteEnd()
  map.fireOnDataChange()
}

/** The user has dragged the row's element. The list gets the order that he sees, until it is sorted or loaded again. */
export function followElement(map: DataMap, row: DataRow, place: number): void {
  const { uiRows, row: current, listBox } = map
  const rows = map.useWindow ? rowsUpTo(uiRows, row, place) : rowsAsTheyStand(map, row)
  const places = rows.map(({ position }) => position).sort((first, second) => first - second)
  const moved = rows.filter(({ position }, i) => position !== places[i])
  for (const [i, each] of rows.entries()) {
    uiRows[places[i]!] = each
    each.uiProps.lastPosition = places[i]!
  }
  for (const { rows: ofGroup } of row.group?.chain ?? [])
    ofGroup.sort((first, second) => first.position - second.position)
  // The current row stays the same, so nobody is asked.
  if (current) map.storePosition(current.position)
  listBox?.set('position', map.position)
  for (const each of moved) each.updateElement()
  map.updateMoreRows()
  map.initElement()
}

/** The rows of a long list from the row's old place to the new one, in their new order. */
function rowsUpTo(uiRows: DataMap['uiRows'], row: DataRow, place: number): DataRow[] {
  const first = Math.min(row.position, place)
  const rows = uiRows.slice(first, Math.max(row.position, place) + 1)
  rows.splice(place - first, 0, ...rows.splice(row.position - first, 1))
  // Those that aren't loaded have to stay where their page belongs.
  return rows.every((each) => each !== undefined) ? rows : []
}

function rowsAsTheyStand(map: DataMap, { element }: DataRow): DataRow[] {
  const siblings = element?.parent?.elements ?? []
  return siblings.flatMap((node) => {
    const row = node instanceof RemElem ? (node.dataRow as DataRow | null) : null
    return row?.datamap === map && row.element === node ? row : []
  })
}
