// A long list shows its leading rows and brings more as the user scrolls. Window mode, which would keep elements only
// for the rows on the screen, isn't built yet.

import { dataMapLists } from '../lists/runtime'
import type { DataMap } from './dataMap'
import { pageOfPosition, whenLoaded } from './pageLoading'

const { none } = dataMapLists.dataPagingModes

/** The limit has risen from `old`: the rows between get their elements. */
export function showRows(map: DataMap, old: number): void {
  for (let position = old; position < Math.min(map.pageLimit, map.count); position++)
    whenLoaded(map, position, () => map.uiRows[position]?.updateElement())
  map.updateMoreRows()
}

/** Rows have gone: the list needs fewer blocks. */
export function updatePageLimit(map: DataMap): void {
  const { pageSize } = map
  if (pageSize === 0) return
  const blocks = Math.floor(map.count / pageSize)
  if (blocks < Math.floor(map.pageLimit / pageSize)) map.pageLimit = blocks * pageSize
  else map.updateMoreRows()
}

/** Tells the list behind which element it shall ask for more, or that there are no more. */
export function updateMoreRows(map: DataMap): void {
  if (!map.listBox || map.pageSize === 0 || map.isClosed) return
  const guard = hasMore(map) ? lastShown(map) : null
  // An element that isn't there yet comes here again when it is.
  if (guard !== undefined) map.listBox.set('moreRows', guard)
}

export async function nextPage(map: DataMap): Promise<void> {
  const { pageLimit: limit, pageSize: increment } = map
  const isPaged = map.dataPagingMode !== none
  const page = pageOfPosition(map, limit)
  try {
    if (isPaged) await map.loadPage(page)
  } catch (error) {
    askAgain(map)
    throw error
  }
  const next = { limit, increment }
  await map.onNextPage?.(next)
  map.pageLimit = limit + next.increment
  // The next scroll finds its rows here. If this fails, they are asked for again then.
  if (isPaged) await map.loadPage(page + 1).catch(() => undefined)
}

export function reuseElements(map: DataMap): void {
  if (map.pageSize > 0) map.pageLimit = map.pageSize
  for (const row of map.uiRows) {
    const cached = row?.detachElement()
    if (cached) map.uiRecycleBin.push(cached)
  }
}

export function removeUnusedElements(map: DataMap): void {
  for (const { element } of map.uiRecycleBin.splice(0)) {
    const { parent } = element
    if (parent && !parent.isView()) parent.removeChild(element)
  }
  map.updatePageLimit()
}

function hasMore(map: DataMap): boolean {
  if (map.pageLimit < map.count) return true
  return map.dataPagingMode !== none && !map.isPageLoaded(map.pages.last + 1)
}

/** Id of the last element, undefined while the row has none. Places of rows that aren't loaded don't count. */
function lastShown({ uiRows, pageLimit, count }: DataMap): string | undefined {
  let position = Math.min(pageLimit, count) - 1
  while (position > 0 && !uiRows[position]) position--
  const row = uiRows[position]
  return row?.hasElement() ? row.element?.id : undefined
}

/** The list has asked and waits; without an answer it would never ask again. */
function askAgain({ app, listBox }: DataMap): void {
  const moreRows: unknown = listBox?.get('moreRows')
  if (listBox) app.sendCommands([{ obj: listBox.id, id: 'updateElement', cnt: { moreRows } }])
}
