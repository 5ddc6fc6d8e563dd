// Loads a map as soon as somebody can see its rows, and shows what has come.

import { nextTurn } from '../../../common/turns'
import type { DataMap } from '../dataMap'
import { DataPages } from '../loading/dataPages'
import type { FormerRows } from '../loading/fullLoad'
import { removeUnusedElements, takePlaces } from './listPaging'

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

export function setAside(map: DataMap): FormerRows {
  const { rows, uiRows, isInLoadOrder, pageLimit, pages } = map
  const count = countFromStart(map)
  if (map.pageSize > 0 && map.loadingData) map.pageLimit = map.pageSize
  for (const row of map) row.removeElement()
  map.rows = []
  map.uiRows = []
  map.loaded = false
  map.isInLoadOrder = true
  if (!map.loadingData) map.rowGroups.clear()
  map.rowMaps.clear()
  map.rowUpdates.clear()
  map.pages = new DataPages(map, map.dataPageSize)
  if (!map.loadingData) showChange(map)
  return {
    count,
    keepPlace() {
      map.pageLimit = pageLimit
      map.uiRecycleBin.former = uiRows
    },
    close() {
      for (const row of rows) row?.close()
    },
    bringBack() {
      map.pageLimit = pageLimit
      // The app may have added others meanwhile.
      map.rows = [...map.rows, ...rows]
      map.uiRows = [...map.uiRows, ...uiRows.filter((row) => row?.isVisible() !== false)]
      map.isInLoadOrder = isInLoadOrder
      map.pages = pages
      for (const row of rows) if (row) map.rowMaps.add(row)
      takePlaces(map)
      if (map.loadingData) return
      removeUnusedElements(map)
      showChange(map)
    },
  }
}

/** How many rows the list has before the first one that is missing. In window mode it needs only those near the screen. */
function countFromStart({ listBox, useWindow, rows }: DataMap): number {
  if (!listBox || useWindow) return 0
  const missing = rows.indexOf(undefined)
  return missing < 0 ? rows.length : missing
}

function showChange(map: DataMap): void {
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
