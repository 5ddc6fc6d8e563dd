// The element that shows a row: a copy of the map's template. When rows are loaded anew or sorted, elements pass from
// row to row instead of being made again.

import { RemElem } from '../../view/remElem'
import type { CloneMap } from '../../view/treeNode'
import type { DataRow } from '../dataRow'
import { askForGroupUpdates } from '../groups/groupElements'
import { keepFields } from './freeElements'
import { isBeingLoaded, isSameRecord, passFields, passRow } from './passedElements'
import { passOwnFields } from './ownFields'
import { isShown } from './rowUpdates'
import { detachLists, removeUnusedInside } from './subMaps'
import type { ListElements } from './subMaps'

/** An element that has left one row and waits for another. */
export interface CachedElement {
  element: RemElem
  map: CloneMap
  /** The row that it has left. */
  row: DataRow
  lists: ListElements
  /** The place of the row's group among all groups: "0/2". */
  place: string
}

/** Updates the row's elements on a later turn, once for all changes until then. */
export function askForUpdate(row: DataRow): void {
  const { datamap } = row
  // Maps outside a screen only hold rows.
  if (!datamap?.parentElement || datamap.isClosed) return
  datamap.fireOnDataChange()
  const { template, headerTemplate, footerTemplate } = datamap
  // Without a list, there are only elements that show the current row.
  if (!template && !headerTemplate && !footerTemplate && datamap.row !== row) return
  const isSeen = isShown(row)
  if (isSeen) datamap.rowUpdates.add(row)
  if (row.group) askForGroupUpdates(row.group, isSeen ? row : undefined)
}

export function createElement(row: DataRow): void {
  const { datamap } = row
  if (!datamap) return
  row.map = new Map()
  if (datamap.template) {
    row.element = datamap.template.clone(row.map, datamap.view)
    row.element.setDataRow(row)
  }
  datamap.cloneChildsForRow(row)
}

/** A row that has lost its element may still have it while `onRowComposition` goes on. */
export function hasElement({ element }: DataRow): boolean {
  return element !== undefined && element.app.eleMap.get(element.id) === element
}

export function attachElement(row: DataRow, { element, map, row: former, lists }: CachedElement): void {
  row.element = element
  row.map = map
  const isSame = isSameRecord(row, former)
  if (!isSame) {
    if (row.datamap) passFields(row.datamap, map, former)
    if (row.datamap) passOwnFields(row.datamap, map, former)
    passRow(element, map, former)
  }
  element.setDataRow(row)
  row.updateElement()
  // In window mode it is moved and shown together with its new values.
  if (!row.datamap?.useWindow) element.visible = true
  row.datamap?.cloneChildsForRow(row, lists)
  removeUnusedInside(row, isSame)
}

export function detachElement(row: DataRow): CachedElement | undefined {
  const { element, map } = row
  if (!element || !map || !row.hasElement()) return undefined
  // `onRowComposition` still runs and would write into this element, so another row can't take it.
  if (row.uiProps.composing) {
    row.removeElement()
    return undefined
  }
  row.element = undefined
  // Until other rows have come, the page shows this one, and its user goes on there.
  if (!row.datamap || !isBeingLoaded(row.datamap)) {
    element.setDataRow(null)
    row.map = undefined
  }
  return { element, map, row, lists: detachLists(row), place: row.group?.place ?? '' }
}

export function removeElement(row: DataRow): void {
  const { element, map, datamap } = row
  if (!element || !row.hasElement()) return
  const lists = detachLists(row)
  // What has left the list for good must not be taken for one of the others.
  const comesBack = row.uiProps.composing || datamap?.rows.includes(row)
  if (map && datamap && comesBack) keepFields(datamap, { map, row, lists })
  const { parent } = element
  if (parent instanceof RemElem) parent.removeChild(element, true)
  else element.close()
  // From now on nothing that is written into the element is sent.
  element.parent = null
  if (!row.uiProps.composing) row.element = undefined
}
