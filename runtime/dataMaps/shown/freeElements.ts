// Elements that go. What somebody has typed there belongs to its record all the same.

import { RemElem } from '../../view/remElem'
import type { DataMap } from '../dataMap'
import { passOwnFields } from './ownFields'
import { passFields } from './passedElements'
import type { CachedElement } from './rowElement'

/** Of so many, a text that is on its way still finds its record. All rows of a list may go at once. */
const LEFT_FIELDS = 1000

/** Those that no row has taken after a load or sort. */
export function removeFreeElements(map: DataMap): void {
  for (const cached of map.uiRecycleBin.splice(0)) {
    keepFields(map, cached)
    const { parent } = cached.element
    if (parent && !parent.isView()) parent.removeChild(cached.element)
  }
}

/** The row's element is about to go. */
export function keepFields(
  map: DataMap,
  { map: copies, row, lists }: Pick<CachedElement, 'map' | 'row' | 'lists'>,
): void {
  passFields(map, copies, row)
  passOwnFields(map, copies, row)
  const { leftFields } = map.app
  for (const copy of copies.values())
    if (copy instanceof RemElem && copy.dataTurn) leftFields.set(copy.id, copy)
  for (const id of leftFields.keys()) {
    if (leftFields.size <= LEFT_FIELDS) break
    leftFields.delete(id)
  }
  for (const one of [...lists.values()].flat()) if (one.row.datamap) keepFields(one.row.datamap, one)
}
