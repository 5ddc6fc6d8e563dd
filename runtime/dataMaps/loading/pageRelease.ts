// Lets pages go that are far from what the user sees. A list in window mode loads them again when he comes back, so its
// memory doesn't grow while somebody scrolls through a million rows.

import type { DataMap } from '../dataMap'
import type { DataRow } from '../dataRow'
import type { Range } from '../shown/listWindow'
import { invisibleBefore } from '../rows/places'
import { pageOfPosition } from './pageLoading'

/** How many pages stay, unless the list needs more. */
const KEPT_PAGES = 20

/** `needed`: the places that the list needs now. A page that it needs would be loaded again at once. */
export function releasePages(map: DataMap, needed: readonly Range[]): void {
  const { loadedPages } = map.pages
  if (loadedPages.length <= KEPT_PAGES || !map.isInLoadOrder || !map.canLoadAgain()) return
  const neededPages = needed.map(({ start, end }) => [
    pageOfPosition(map, start),
    pageOfPosition(map, end - 1),
  ])
  const distance = (page: number): number =>
    Math.min(...neededPages.map(([first, last]) => Math.max(first! - page, page - last!)))
  const far = loadedPages.filter((page) => distance(page) > 0)
  far.sort((one, other) => distance(other) - distance(one))
  for (const page of far.slice(0, loadedPages.length - KEPT_PAGES)) release(map, page)
}

/** Keeps pages in which somebody has changed or dragged rows, and the first: loading that means loading everything anew. */
function release(map: DataMap, page: number): void {
  const { pages, rows, uiRows } = map
  if (page === 0 || !pages.isWhole(page)) return
  const start = pages.start(page)
  const end = pages.start(page + 1)
  const released = rows.slice(start, end)
  const position = start - invisibleBefore(map, start)
  if (!released.every((row, i) => !row || (row === uiRows[position + i] && canGo(row)))) return
  for (const [i, row] of released.entries()) {
    rows[start + i] = undefined
    uiRows[position + i] = undefined
    if (!row) continue
    map.rowMaps.remove(row)
    row.close()
  }
  pages.release(page)
}

function canGo(row: DataRow): boolean {
  return (
    row.isVisible() &&
    !row.isModified() &&
    !row.hasErrors() &&
    !row.element &&
    !row.app.application.observer.isObserved(row) &&
    row.datamap?.row !== row
  )
}
