// Elements that no row has taken after a load or sort. What somebody has typed there belongs to its record all the same.

import { RemElem } from '../../view/remElem'
import type { DataMap } from '../dataMap'
import { passOwnFields } from './ownFields'
import { passFields } from './passedElements'
import type { CachedElement } from './rowElement'

const LEFT_FIELDS = 100

export function removeFreeElements(map: DataMap): void {
  for (const cached of map.uiRecycleBin.splice(0)) {
    keepFields(map, cached)
    const { parent } = cached.element
    if (parent && !parent.isView()) parent.removeChild(cached.element)
  }
}

function keepFields(map: DataMap, { map: copies, row, lists }: CachedElement): void {
  passFields(map, copies, row)
  passOwnFields(map, copies, row)
  const { leftFields } = map.app
  for (const copy of copies.values())
    if (copy instanceof RemElem && copy.dataTurn) leftFields.set(copy.id, copy)
  for (const id of [...leftFields.keys()].slice(0, -LEFT_FIELDS)) leftFields.delete(id)
  for (const one of [...lists.values()].flat()) if (one.row.datamap) keepFields(one.row.datamap, one)
}
