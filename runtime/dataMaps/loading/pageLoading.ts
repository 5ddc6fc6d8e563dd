// Asks for pages as the list or the app's code needs their rows.

import { dataMapLists } from '../../values/runtime'
import { toError } from '../../errors/exceptions'
import { inBackground } from '../../errors/inBackground'
import type { RowSet } from '../rowSet'
import type { DataRow } from '../dataRow'
import { indexOf } from '../rows/places'

const { none, keyset } = dataMapLists.dataPagingModes
const NO_PAGING = 'Attempt to load a page without dataPagingMode'

/** Waits for the map's running full load. Callers go on in the order in which they have asked. */
export async function fullLoadEnded(map: RowSet): Promise<void> {
  try {
    await map.hooks.wait(Promise.resolve(map.fullLoad?.ended))
  } catch (thrown) {
    map.fireOnError(toError(thrown), { source: 'load' })
    throw thrown
  }
}

export function isPageLoaded(map: RowSet, page: number): boolean {
  if (map.dataPagingMode === none) return map.loaded
  return map.pages.isLoaded(page) || map.pages.endBefore(page)
}

export async function loadPage(map: RowSet, page: number): Promise<number> {
  if (map.isPageLoaded(page)) return 0
  if (map.dataPagingMode === none) throw new Error(NO_PAGING)
  if (page > 0 && map.dataPagingMode === keyset && !map.pages.get(page - 1)) {
    await map.loadPage(page - 1)
    if (map.isPageLoaded(page)) return 0
  }
  await map.load({ page })
  return map.pages.get(page)?.brought ?? 0
}

export async function loadNextPage(map: RowSet): Promise<number> {
  if (map.dataPagingMode === none) throw new Error(NO_PAGING)
  for (;;) {
    const page = map.pages.firstMissing
    const brought = await map.loadPage(page)
    // Nobody is helped by a page that only has rows which the list has already.
    if (brought === 0 || map.pages.get(page)?.taken !== 0) return brought
  }
}

export async function getRow(map: RowSet, index: number): Promise<DataRow | undefined> {
  if (!map.rows[index]) await map.loadPage(map.pages.pageOf(index))
  return map.rows[index]
}

/** Runs the action when the row at that place is loaded. That may be at once. */
export function whenLoaded(map: RowSet, position: number, action: () => void): void {
  if (map.uiRows[position] || map.dataPagingMode === none || map.count === 0) {
    action()
    return
  }
  inBackground(map.app, async () => {
    await map.getRow(indexOf(map, position))
    action()
  })
}

/** The page to which a place in the list belongs. */
export function pageOfPosition(map: RowSet, position: number): number {
  return map.dataPagingMode === none ? 0 : map.pages.pageOf(indexOf(map, position))
}
