// The headers and footers of groups. Each group has its own copies of their templates. They stand around the rows of
// the group; or the header contains the rows, the inner groups and the footer.

import { RemElem } from '../../view/remElem'
import type { TreeNode } from '../../view/treeNode'
import { inBackground } from '../../errors/inBackground'
import type { DataGroup } from './dataGroup'
import type { DataMap } from '../dataMap'
import type { DataRow } from '../dataRow'
import { writeValue } from '../shown/shownValue'

export type GroupElement = 'header' | 'footer'

/** Whether the header of a group contains its rows. */
function nestedHeaders({ headerTemplate, template }: DataMap): boolean {
  return headerTemplate !== undefined && template?.isChildOf(headerTemplate) === true
}

function nestedFooters({ headerTemplate, footerTemplate }: DataMap): boolean {
  return headerTemplate !== undefined && footerTemplate?.isChildOf(headerTemplate) === true
}

// --- Updates, together with those of the rows ---

/**
 * Headers and footers tell of all rows of their group. So those on the screen change also with a row that the list
 * doesn't show yet. `row`: the row of the group with which they are updated.
 */
export function askForGroupUpdates({ chain, datamap, firstRow }: DataGroup, row = firstRow): void {
  for (const { due } of chain) due.header = due.footer = true
  if (row && chain.some(({ header, footer }) => header || footer)) datamap.rowUpdates.add(row)
}

export function updateHeaderElements(row: DataRow): void {
  for (const group of row.group?.chain ?? []) {
    update(group, 'header')
    if (!group.expanded) return
  }
}

export function updateFooterElements(row: DataRow): void {
  for (const group of row.group?.chain.toReversed() ?? []) {
    if (group.owner?.isVisible() === false) continue
    const isWanted = group.expanded ? isComplete(group) : !nestedFooters(group.datamap)
    if (group.footer || isWanted) update(group, 'footer')
  }
}

/** The footer comes when the last row is there. */
function isComplete({ lastRow, datamap }: DataGroup): boolean {
  return lastRow?.inPagination() === true && !datamap.rowUpdates.has(lastRow)
}

function update(group: DataGroup, key: GroupElement): void {
  const { datamap: map, firstRow: row, due } = group
  const template = key === 'header' ? map.headerTemplate : map.footerTemplate
  const known = group[key]
  if (!template || !row || !due[key] || !(known || row.inPagination())) return
  due[key] = false
  const element = (group[key] ??= template.clone(group.map, map.view))
  if (!known) element.setDataGroup(group)
  for (const column of map.schema?.columns.values() ?? [])
    for (const target of map.getElementsToUpdateForGroup(column.name, group, key))
      writeValue(row, column, target)
  inBackground(map.app, () =>
    key === 'header' ? map.onHeaderComposition?.(group, element) : map.onFooterComposition?.(group, element),
  )
  if (!known) map.rowUpdates.noteDisorder()
}

// --- Places ---

interface Box {
  /** In the order in which they stand there. */
  elements: RemElem[]
  /** The id of what follows them. */
  end: string | undefined
}

/** Headers, rows and footers by the elements that hold them. */
export function groupElements(map: DataMap): Map<RemElem, Box> {
  const boxes = new Map<RemElem, Box>()
  const isNested = nestedHeaders(map)
  /** `holder`: the group whose header contains the box. */
  const add = (box: RemElem | undefined, element: RemElem | undefined, holder?: DataGroup): void => {
    if (!box || !element) return
    const known = boxes.get(box)
    if (known) known.elements.push(element)
    else boxes.set(box, { elements: [element], end: endOfRows(map, holder) })
  }
  const addGroup = (group: DataGroup): void => {
    const { owner, header, footer, groups, rows } = group
    const [around, inside] = isNested ? [owner, group] : []
    const boxAround = around && copyOfParent(around, map.template)
    add(boxAround ?? map.headerBox, header, around)
    for (const inner of groups) addGroup(inner)
    const box = inside ? copyOfParent(inside, map.template) : map.listBox
    if (groups.length === 0) for (const row of rows) if (row.hasElement()) add(box, row.element, inside)
    if (nestedFooters(map)) add(copyOfParent(group, map.footerTemplate), footer, group)
    else add(boxAround ?? map.footerBox, footer, around)
  }
  for (const group of map.groups) addGroup(group)
  return boxes
}

/**
 * The element that follows the last row: in the header around the rows, in the row around a nested list, or in the
 * screen.
 */
export function endOfRows(map: DataMap, holder?: DataGroup): string | undefined {
  const id = holder || !nestedHeaders(map) ? map.templateSiblingID : map.headerSiblingID
  if (id === undefined) return undefined
  return (holder?.map.get(id) ?? map.parent?.map?.get(id))?.id ?? id
}

/** The group's copy of the element that held the template. */
function copyOfParent(group: DataGroup, template: RemElem | undefined): RemElem | undefined {
  const parent = template?.parent
  const copy: TreeNode | undefined = parent instanceof RemElem ? group.map.get(parent.id) : undefined
  return copy instanceof RemElem ? copy : undefined
}

// --- Coming and going ---

/** Gives the new group the elements of the old one, which had the same content. */
export function takeGroupElements(group: DataGroup, old: DataGroup): void {
  group.map = old.map
  for (const key of ['header', 'footer'] as const) {
    group[key] = old[key]
    old[key] = undefined
    group[key]?.setDataGroup(group)
  }
}

export function removeGroupElements(group: DataGroup): void {
  for (const inner of group.groups) removeGroupElements(inner)
  for (const key of ['footer', 'header'] as const) removeGroupElement(group, key)
}

function removeGroupElement(group: DataGroup, key: GroupElement): void {
  const element = group[key]
  group.due[key] = true
  if (!element) return
  // Some may have gone to other groups.
  if (key === 'header' && nestedHeaders(group.datamap))
    for (const row of group.datamap.uiRows) if (row?.element?.isChildOf(element)) row.removeElement()
  if (element.parent instanceof RemElem) element.parent.removeChild(element)
  group[key] = undefined
}

/** Rows have gone or moved behind the part that is shown. A heading doesn't stay there without them. */
export function removeEmptyGroups(groups: readonly DataGroup[]): void {
  for (const group of groups) {
    removeEmptyGroups(group.groups)
    const { header, footer, expanded, firstRow, groups: inner, rows } = group
    const isOnScreen = header !== undefined || footer !== undefined
    const isEmpty = !inner.some((one) => one.header ?? one.footer) && !rows.some((row) => row.hasElement())
    if (isOnScreen && expanded && !firstRow?.inPagination() && isEmpty) removeGroupElements(group)
  }
}

/**
 * After a load or sort, groups still have their headers and footers. But a header only shows with the first row of its group, and a
 * footer with the last one. `limit`: the position of the first row that isn't shown.
 */
export function removeGroupsFrom(limit: number, groups: readonly DataGroup[]): void {
  const isShown = (row: DataRow | undefined): boolean => row !== undefined && row.position < limit
  for (const group of groups) {
    if (!isShown(group.firstRow)) removeGroupElements(group)
    else if (group.expanded && !isShown(group.lastRow)) removeGroupElement(group, 'footer')
    removeGroupsFrom(limit, group.groups)
  }
}

/** Shows or hides elements after a group was expanded or collapsed. */
export function followExpansion(group: DataGroup): void {
  const { owner, datamap: map, groups, rows, header, footer } = group
  for (const inner of groups) followExpansion(inner)
  if (groups.length === 0)
    for (const row of rows) {
      row.updateElement()
      showRow(row, group.isVisible())
    }
  if (!owner) return
  if (header) show(header, owner.isVisible())
  if (footer) show(footer, owner.isVisible() && (group.expanded || !nestedFooters(map)))
}

/** Rows may have come from closed groups to open ones or to none, or the other way round. */
export function followGroups({ groups, uiRows }: DataMap): void {
  for (const group of groups) followExpansion(group)
  if (groups.length === 0) for (const row of uiRows) if (row) showRow(row, true)
}

/** A closed group hides its rows. */
export function showRow({ element }: DataRow, isShown: boolean): void {
  if (element) show(element, isShown)
}

function show({ style }: RemElem, isShown: boolean): void {
  if ((style.display === 'none') === isShown) style.display = isShown ? '' : 'none'
}

/** The elements to update with a row: its own, and those of groups that begin or end with it. */
export function elementsToUpdate(row: DataRow): (RemElem | undefined)[] {
  const { group, datamap: map } = row
  if (!group || !map) return [row.hasElement() ? row.element : undefined]
  const elements: (RemElem | undefined)[] = []
  for (const each of group.chain) {
    if (map.headerTemplate && each.firstRow === row) elements.push(each.header)
    const hasFooter = each.expanded || !nestedFooters(map)
    if (map.footerTemplate && each.lastRow === row && hasFooter) elements.push(each.footer)
    if (map.template && each === group && each.expanded)
      elements.push(row.hasElement() ? row.element : undefined)
    if (!each.expanded) break
  }
  return elements
}
