// The element that shows a row: a copy of the map's template. It belongs to the record as long as the list has that. When the row
// is hidden or moves behind the shown ones, its element leaves the page and comes back as it was.

import { RemElem, showingOf } from '../../view/remElem'
import type { TreeNode } from '../../view/treeNode'
import type { DataRow } from '../dataRow'
import { askForGroupUpdates } from '../groups/groupElements'
import type { KeptElement } from './keptElements'
import { isShown } from './rowUpdates'
import { detachLists, removeUnusedInside } from './subMaps'

/** Of so many, a text that is on its way still finds its record. All rows of a list may go at once. */
const LEFT_FIELDS = 1000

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

/** Brings the row's element back, or makes it. */
export function createElement(row: DataRow): void {
  const { datamap } = row
  if (!datamap) return
  if (row.element) row.element.setIsOpen(true)
  else {
    row.map = new Map()
    row.element = datamap.template?.clone(row.map, datamap.view)
    row.element?.setDataRow(row)
  }
  datamap.cloneChildsForRow(row)
}

/** Whether it is on the page, or about to come there. */
export function hasElement({ element }: DataRow): boolean {
  return element !== undefined && element.app.eleMap.get(element.id) === element
}

export function attachElement(row: DataRow, { element, map, lists }: KeptElement): void {
  row.element = element
  row.map = map
  element.setDataRow(row)
  row.updateElement()
  row.datamap?.rowUpdates.noteDisorder()
  row.datamap?.cloneChildsForRow(row, lists)
  removeUnusedInside(row)
}

/** Until another row takes it, the page shows this one, and its user goes on there. */
export function detachElement(row: DataRow): KeptElement | undefined {
  const { element, map } = row
  if (!element || !map) return undefined
  row.element = undefined
  return { element, map, lists: detachLists(row) }
}

export function removeElement(row: DataRow): void {
  const { element, datamap } = row
  if (!element) return
  // What has left the list for good must not be taken for one of the others.
  if (row.hasElement() && datamap?.rows.includes(row)) keepFields(element)
  if (element.parent) element.parent.removeChild(element, true)
  else element.close()
  element.parent = null
}

function keepFields(element: RemElem): void {
  const { leftFields } = element.app
  const parts: TreeNode[] = []
  element.allElements(parts)
  for (const part of parts)
    if (part instanceof RemElem && part.reportOf(showingOf(part).property) === 'input')
      leftFields.set(part.id, part)
  for (const id of leftFields.keys()) {
    if (leftFields.size <= LEFT_FIELDS) break
    leftFields.delete(id)
  }
}
