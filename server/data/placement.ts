// Puts the new element of a row at its place in the list.

import type { DataMap } from './dataMap'
import type { DataRow } from './dataRow'

export function placeElement(map: DataMap, row: DataRow): void {
  const { listBox } = map
  const { element, uiProps } = row
  if (!listBox || !element) return
  const following = uiProps.spliced ? nextElement(map, row.position) : undefined
  uiProps.spliced = false
  listBox.insertBefore(element, following ?? siblingOfTemplate(map))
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
