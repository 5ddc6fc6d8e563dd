// Keeps the elements of a list in the order of its rows.

import type { DataMap } from '../dataMap'
import type { DataRow } from '../dataRow'
import { moveElement } from './listWindow'
import { askForGroupUpdates, endOfRows, placeRowElement } from '../groups/groupElements'

export function placeElement(map: DataMap, row: DataRow): void {
  const { listBox } = map
  const { element, position, group } = row
  if (!listBox || !element) return
  if (map.useWindow) {
    moveElement(row)
    listBox.appendChild(element)
    return
  }
  if (group) {
    placeRowElement(row, group)
    return
  }
  const end = endOfRows(map)
  const siblings = listBox.elements ?? []
  const last = end === undefined ? siblings.at(-1) : siblings[siblings.findIndex(({ id }) => id === end) - 1]
  // Most rows come one after the other. For them the search below would find nothing.
  const isNext = last !== undefined && last === map.uiRows[position - 1]?.element
  listBox.insertBefore(element, isNext ? end : (nextElement(map, position) ?? end))
}

/** A list shows its first rows without a gap. The other rows get elements again as the user scrolls. */
export function removeElementsAfter({ uiRows, useWindow }: DataMap, position: number): void {
  if (useWindow) return
  for (let i = position + 1; uiRows[i]?.hasElement(); i++) {
    const row = uiRows[i]!
    row.removeElement()
    if (row.group) askForGroupUpdates(row.group)
  }
}

function nextElement(map: DataMap, position: number): string | undefined {
  for (let i = position + 1; i < map.uiRows.length; i++) {
    const next = map.uiRows[i]
    if (next?.hasElement()) return next.element?.id
  }
  return undefined
}
