// Keeps the elements of a list in the order of its rows.

import type { RemElem } from '../../view/remElem'
import type { DataMap } from '../dataMap'
import { endOfRows, groupElements } from '../groups/groupElements'

/** Places new elements, and moves as few of the others as possible. `from`: the first row that may stand elsewhere. */
export function placeElements(map: DataMap, from: number): void {
  const { listBox, uiRows } = map
  if (map.groups.length > 0) {
    for (const [box, { elements, end }] of groupElements(map)) placeIn(box, elements, end)
    return
  }
  if (!listBox) return
  const elements: RemElem[] = []
  for (let position = from; position < uiRows.length; position++) {
    const row = uiRows[position]
    if (row?.element && row.hasElement()) elements.push(row.element)
    else if (map.pageSize > 0 && position >= map.pageLimit) break
  }
  placeIn(listBox, elements, endOfRows(map))
}

/** `end`: the id of what follows them. */
function placeIn(box: RemElem, elements: readonly RemElem[], end: string | undefined): void {
  const places = new Map(box.elements?.map((node, at) => [node.id, at]))
  const staying = longestSeries(elements.map(({ id }) => places.get(id) ?? -1))
  let next = end !== undefined && places.has(end) ? end : null
  const followers = elements.map(() => next)
  for (let i = elements.length - 1; i >= 0; i--) {
    followers[i] = next
    if (staying.has(i)) next = elements[i]!.id
  }
  for (const [i, element] of elements.entries()) if (!staying.has(i)) box.insertBefore(element, followers[i])
}

/** The indexes of a longest series of places that increase. Those below 0 don't count. */
function longestSeries(places: readonly number[]): Set<number> {
  /** For each length, the index at which a series of it ends earliest. */
  const ends: number[] = []
  const before: (number | undefined)[] = []
  for (const [i, place] of places.entries()) {
    if (place < 0) continue
    let low = 0
    let high = ends.length
    // Most elements stand in their order.
    if (high > 0 && places[ends[high - 1]!]! < place) low = high
    while (low < high) {
      const middle = (low + high) >> 1
      if (places[ends[middle]!]! < place) low = middle + 1
      else high = middle
    }
    before[i] = ends[low - 1]
    ends[low] = i
  }
  const series = new Set<number>()
  for (let i = ends.at(-1); i !== undefined; i = before[i]) series.add(i)
  return series
}
