// Loads a map as soon as somebody can see its rows, and shows what has come.

import { nextTurn } from '../../../common/turns'
import type { DataMap } from '../dataMap'

export function startAutoload(map: DataMap): void {
  map.needReload = map.autoLoad
  // A map inside a row loads when it is copied for that row.
  if (map.autoLoad && !(map.templateDataMap && map.parentDatamap)) nextTurn(() => map.refreshData())
}

export function refreshData(map: DataMap): void {
  if (!map.needReload || map.isClosed) return
  if (map.template && map.listBox && !map.listBox.isVisible()) {
    map.clientRefs.watchVisibility(map.listBox)
    return
  }
  map.clientRefs.stopWatchingVisibility()
  // Nobody waits for this load. Its error has already reached the map's hook or the trace.
  map.reload().catch(() => undefined)
}

export function clear(map: DataMap): void {
  for (const row of map) {
    row.removeElement()
    row.close()
  }
  map.rows = []
  map.uiRows = []
  map.loaded = false
  map.isInLoadOrder = true
  if (!map.loadingData) map.rowGroups.clear()
  map.rowMaps.clear()
  map.rowUpdates.clear()
  map.pages.restart(map.dataPageSize)
  if (map.loadingData) return
  map.fireOnDataChange()
  map.updatePageLimit()
  map.setPosition()
  map.initElement()
}

export function showLoaded(map: DataMap, isPage: boolean): void {
  if (isPage) map.updateMoreRows()
  else {
    map.initElement()
    map.removeUnusedElements()
  }
  // When a single page was loaded, the first row may still be missing.
  if (map.uiRows[0]) map.position = map.position ?? 0
  else if (!isPage) map.setPosition()
  map.fireOnDataChange()
}
