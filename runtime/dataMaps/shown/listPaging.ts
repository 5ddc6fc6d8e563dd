// Shows the first rows of a long list, and more of them as the user scrolls.

import { dataMapLists } from '../../values/runtime'
import type { DataGroup } from '../groups/dataGroup'
import type { DataMap } from '../dataMap'
import { askForGroupUpdates, elementsToUpdate, followGroups, removeGroupsFrom } from '../groups/groupElements'
import { fullLoadEnded, pageOfPosition, whenLoaded } from '../loading/pageLoading'
import { passByPlace, showInElement } from './keptElements'
import { isBeingLoaded } from './lateEdits'
import { whenLoadable } from '../loading/loadable'
import { removeUnusedInside } from './subMaps'

const { none } = dataMapLists.dataPagingModes

/** The list now reaches further than `old`. The rows in between get their elements. */
export function showRows(map: DataMap, old: number): void {
  if (map.useWindow) return
  for (let position = old; position < Math.min(map.pageLimit, map.count); position++)
    whenLoaded(map, position, () => map.uiRows[position]?.updateElement())
  map.updateMoreRows()
}

/** From now on the list has no pages. */
export function showAllRows(map: DataMap): void {
  map.pageLimit = map.count
  map.listBox?.set('moreRows', null)
}

/** Rows have gone, so the list needs fewer pages. */
export function updatePageLimit(map: DataMap): void {
  const { pageSize } = map
  if (map.useWindow) map.listWindow.update()
  if (map.useWindow || pageSize === 0) return
  // With groups, the limit depends on what is really shown.
  if (map.groups.length > 0) {
    map.updateMoreRows()
    return
  }
  const blocks = Math.ceil(map.count / pageSize)
  if (blocks < Math.ceil(map.pageLimit / pageSize)) map.pageLimit = blocks * pageSize
  else map.updateMoreRows()
}

/** Tells the list behind which element it must ask for more rows, or that there are no more. */
export function updateMoreRows(map: DataMap): void {
  if (map.useWindow) map.listWindow.update()
  if (!map.listBox || map.useWindow || map.pageSize === 0 || map.isClosed) return
  const guard = hasMore(map) ? lastShown(map) : null
  // If the element doesn't exist yet, this runs again once it does.
  if (guard !== undefined) map.listBox.set('moreRows', guard)
}

export async function nextPage(map: DataMap): Promise<void> {
  // Only then is it known how long the list is, and whether it still has rows.
  for (let busy; (busy = map.findLoading());) await fullLoadEnded(busy)
  if (!hasMore(map)) return
  const { pageLimit: limit, pageSize: increment } = map
  const isPaged = map.dataPagingMode !== none
  const page = pageOfPosition(map, limit)
  const next = { limit, increment }
  try {
    // The pages of the data may be shorter than those of the list, so that others are missing before this one.
    if (isPaged) await map.loadPages(map.pages.firstMissing, page)
    await map.onNextPage?.(next)
  } catch (error) {
    whenLoadable(map, () => askAgain(map))
    throw error
  }
  map.pageLimit = limitAfter(map, limit, next.increment)
  // Loads the next page ahead of the next scroll. If that fails, the scroll asks again.
  if (isPaged) await map.loadNextPage().catch(() => undefined)
}

export function reuseElements(map: DataMap): void {
  for (const row of map) {
    const kept = row.detachElement()
    if (kept) map.uiRecycleBin.add(row, kept)
  }
  map.rowGroups.setAside()
}

/** All visible rows have other places, or are there again. */
export function takePlaces(map: DataMap): void {
  const { uiRows } = map
  for (const [position, row] of uiRows.entries()) if (row) row.uiProps.lastPosition = position
  map.setPosition()
  for (const row of uiRows) {
    if (!row) continue
    if (!map.useWindow) map.rowGroups.add(row)
    showInElement(map, row)
  }
}

/** All rows are there, in their order. */
export function removeUnusedElements(map: DataMap): void {
  if (map.useWindow) {
    map.listWindow.refresh()
    return
  }
  removeLeftElements(map)
  const hadGroups = map.rowGroups.removeUnused()
  if (map.groups.length > 0) {
    map.fitPageLimit()
    if (map.pageSize > 0) removeGroupsFrom(map.pageLimit, map.groups)
  }
  if (hadGroups) followGroups(map)
  if (map.pageSize > 0) for (const row of map.uiRows.slice(map.pageLimit)) row?.removeElement()
  for (const row of map.uiRows) if (row) removeUnusedInside(row)
  map.rowUpdates.noteDisorder()
  map.updatePageLimit()
}

/** Those of records that the list doesn't have any more. */
export function removeLeftElements(map: DataMap): void {
  const { uiRecycleBin, parent } = map
  // Lists inside the rows of another one may get theirs until its load has ended.
  if (parent?.datamap && isBeingLoaded(parent.datamap)) return
  passByPlace(map)
  uiRecycleBin.removeLeft()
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

/**
 * Sets the limit of a grouped list so that it shows one page of rows, headers and footers, and ends before the first
 * row that was never shown. `group`: the first group that has changed.
 */
export function fitPageLimit(map: DataMap, group?: DataGroup): void {
  const { pageSize, uiRows, count } = map
  if (pageSize === 0 || map.useWindow) return
  let limit = group?.firstRow?.position ?? 0
  for (let shown = 0; limit < count; limit++) {
    const row = uiRows[limit]
    const elements = row && elementsToUpdate(row)
    if (!elements || (shown >= pageSize && !elements[0])) break
    shown += elements.length
  }
  if (limit !== map.pageLimit) map.pageLimit = limit
}

/** The limit that brings so many new elements. */
function limitAfter(map: DataMap, limit: number, increment: number): number {
  if (map.groups.length === 0) return limit + increment
  let position = limit
  for (let missing = increment; missing > 0 && position < map.count; position++) {
    const row = map.uiRows[position]
    missing -= row ? elementsToUpdate(row).filter((element) => !element).length : 1
  }
  return position
}

function hasMore(map: DataMap): boolean {
  if (map.pageLimit < map.count) return true
  const { firstMissing } = map.pages
  // The first rows only come with a full load, which needs what the app has asked for.
  if (firstMissing === 0 && map.count === 0) return false
  return map.dataPagingMode !== none && !map.isPageLoaded(firstMissing)
}

/**
 * The id of the last element. Undefined while it doesn't exist. Rows that aren't loaded or show nothing don't count. Once
 * somebody has deleted all rows that were there, the list itself is the last element.
 */
function lastShown(map: DataMap): string | undefined {
  const { uiRows, pageLimit, count } = map
  for (let position = Math.min(pageLimit, count) - 1; position >= 0; position--) {
    const row = uiRows[position]
    const elements = row ? elementsToUpdate(row) : []
    if (elements.length > 0) return elements.at(-1)?.id
  }
  return map.loaded && [...map].every(({ deleted }) => deleted) ? map.listBox?.id : undefined
}

/** The list has asked for more rows and waits. Without an answer it would never ask again. */
function askAgain({ app, listBox }: DataMap): void {
  const moreRows: unknown = listBox?.get('moreRows')
  if (listBox) app.sendCommands([{ obj: listBox.id, id: 'updateElement', cnt: { moreRows } }])
}
