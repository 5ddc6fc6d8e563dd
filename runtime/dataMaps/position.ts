// The current row of a map: the one that forms show and other maps refer to.

import type { NavigateEvent } from '../view/widgets/container'
import type { DataMap } from './dataMap'
import { whenLoaded } from './loading/pageLoading'

export function setPosition(map: DataMap, value: number | string | null): void {
  const old = map.position
  const position = clamp(value, map.count)
  if (position === old) {
    // After a new load, the page of the current row may not be loaded yet.
    if (position === null || map.row) map.checkChangeRow()
    else whenLoaded(map, position, () => showCurrentRow(map))
    return
  }
  const isRefused = map.onPositionChange?.(old, position) === false
  // The hook can't keep a row current that has gone.
  if (isRefused && (old === null || old < map.count)) return
  map.storePosition(position)
  if (map.template) {
    map.listBox?.set('position', position)
    const { pageSize } = map
    if (position !== null && pageSize > 0 && !map.useWindow && position >= map.pageLimit)
      map.pageLimit = (Math.floor(position / pageSize) + 1) * pageSize
    // The element of the earlier current row may look different now.
    map.oldRow?.updateElement()
  }
  whenLoaded(map, position ?? 0, () => showCurrentRow(map))
}

export function checkChangeRow(map: DataMap): void {
  const { row, oldRow } = map
  if (row === (oldRow ?? null)) return
  map.oldRow = row ?? undefined
  map.notify('row', oldRow)
}

export function navigate(map: DataMap, { cmd, columns = 1, rows = 1, pos }: NavigateEvent): void {
  const position = map.position ?? 0
  const targets = new Map([
    ['prev', position - 1],
    ['next', position + 1],
    ['pageup', position - columns * rows],
    ['pagedown', position + columns * rows],
    ['first', 0],
    ['last', map.count - 1],
    ['up', position - columns],
    ['down', position + columns],
    ['goToPos', pos ?? position],
  ])
  const target = targets.get(cmd ?? '')
  if (target !== undefined) map.position = target
}

function showCurrentRow(map: DataMap): void {
  const { row } = map
  if (row) {
    row.updateElement()
    for (const subMap of row.subDataMaps ?? []) subMap.updateElements()
  } else blankElements(map)
  map.checkChangeRow()
}

/** Clears the elements when there is no current row. */
function blankElements(map: DataMap): void {
  for (const name of map.schema?.columns.keys() ?? [])
    for (const { element, property, style } of map.getElementsToUpdateForRow(name))
      if (style) element.style[property] = ''
      else element.set(property, null)
}

function clamp(value: number | string | null, count: number): number | null {
  const wanted = value === null ? Number.NaN : Number.parseInt(String(value), 10)
  return Number.isNaN(wanted) || count === 0 ? null : Math.min(Math.max(wanted, 0), count - 1)
}
