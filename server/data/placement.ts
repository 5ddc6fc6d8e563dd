// Keeps the elements of a list in the order of its rows.

import type { DataMap } from './dataMap'
import type { DataRow } from './dataRow'
import { hideGroups, placeRowElement } from './groupElements'

export function placeElement(map: DataMap, row: DataRow): void {
  const { listBox } = map
  const { element, position, group } = row
  if (!listBox || !element) return
  if (group) {
    placeRowElement(row, group)
    return
  }
  const end = siblingOfTemplate(map)
  const siblings = listBox.elements ?? []
  const last = end === undefined ? siblings.at(-1) : siblings[siblings.findIndex(({ id }) => id === end) - 1]
  // As a rule rows come one after the other, and a walk through those that follow would find nothing.
  const isNext = last !== undefined && last === map.uiRows[position - 1]?.element
  listBox.insertBefore(element, isNext ? end : (nextElement(map, position) ?? end))
}

/** The list shows its leading rows without a gap; the others come back as the user scrolls. */
export function removeElementsAfter({ uiRows }: DataMap, position: number): void {
  for (let i = position + 1; uiRows[i]?.hasElement(); i++) {
    const row = uiRows[i]!
    row.removeElement()
    hideGroups(row)
  }
}

function nextElement(map: DataMap, position: number): string | undefined {
  for (let i = position + 1; i < map.uiRows.length; i++) {
    const next = map.uiRows[i]
    if (next?.hasElement()) return next.element?.id
  }
  return undefined
}

/** In a nested list, what followed the template there has a copy in the row around it. */
function siblingOfTemplate({ templateSiblingID: id, parent }: DataMap): string | undefined {
  return id === undefined ? undefined : (parent?.map?.get(id)?.id ?? id)
}
