// The headers and footers of groups. Each group has its own copies of their templates. They stand around the rows of
// the group; or the header contains the rows, the inner groups and the footer.

import { RemElem } from '../../view/remElem'
import { showRecord } from '../../view/seenRecords'
import type { TreeNode } from '../../view/treeNode'
import { inBackground } from '../../errors/inBackground'
import type { DataGroup } from './dataGroup'
import type { DataMap } from '../dataMap'
import type { DataRow } from '../dataRow'
import { isSameGroup, passGroupElement } from '../shown/passedElements'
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
  showRecord(element)
  if (!known) place(group, key, element)
}

// --- Places ---

function place(group: DataGroup, key: GroupElement, element: RemElem): void {
  const { datamap: map, owner } = group
  if (key === 'footer' && nestedFooters(map)) {
    copyOfParent(group, map.footerTemplate)?.appendChild(element)
    return
  }
  const box =
    owner && nestedHeaders(map)
      ? copyOfParent(owner, map.template)
      : key === 'header'
        ? map.headerBox
        : map.footerBox
  const inside = key === 'header' && !nestedHeaders(map) ? firstInside(group) : undefined
  insert(element, box, inside ?? elementAfter(group) ?? endOfRows(map, owner))
}

/** Places the new element of a row that belongs to a group. */
export function placeRowElement(row: DataRow, group: DataGroup): void {
  const { datamap: map, rows, footer } = group
  const next = rows.slice(rows.indexOf(row) + 1).find((other) => other.hasElement())?.element
  const isNested = nestedHeaders(map)
  const box = isNested ? copyOfParent(group, map.template) : map.listBox
  const end = footer?.parent === box ? footer : isNested ? undefined : elementAfter(group)
  if (row.element) insert(row.element, box, next ?? end ?? endOfRows(map, isNested ? group : undefined))
}

function insert(element: RemElem, box: RemElem | undefined, follower: RemElem | string | undefined): void {
  const id = typeof follower === 'object' ? follower.id : follower
  // Headers may have another parent than the rows.
  box?.insertBefore(element, box.elements?.some((node) => node.id === id) ? id : null)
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

/** The first element after the group and everything that belongs to it. */
function elementAfter(group: DataGroup): RemElem | undefined {
  const { datamap: map, owner, siblings } = group
  for (const next of siblings.slice(group.index + 1)) {
    const first = firstElement(next)
    if (first) return first
  }
  if (!owner) return undefined
  if (owner.footer && map.footerTemplate?.parent === (map.template ?? map.headerTemplate)?.parent)
    return owner.footer
  return nestedHeaders(map) ? undefined : elementAfter(owner)
}

function firstElement(group: DataGroup): RemElem | undefined {
  if (group.header) return group.header
  if (nestedHeaders(group.datamap)) return undefined
  return firstInside(group) ?? (nestedFooters(group.datamap) ? undefined : group.footer)
}

function firstInside({ groups, rows }: DataGroup): RemElem | undefined {
  for (const group of groups) {
    const first = firstElement(group)
    if (first) return first
  }
  return groups.length > 0 ? undefined : rows.find((row) => row.hasElement())?.element
}

/** The group's copy of the element that held the template. */
function copyOfParent(group: DataGroup, template: RemElem | undefined): RemElem | undefined {
  const parent = template?.parent
  const copy: TreeNode | undefined = parent instanceof RemElem ? group.map.get(parent.id) : undefined
  return copy instanceof RemElem ? copy : undefined
}

// --- Coming and going ---

/** Gives the new group the elements of the old one, which had the same place. */
export function takeGroupElements(group: DataGroup, old: DataGroup): void {
  const isSame = group.chain.every((each, level) => isSameGroup(each, old.chain[level]!))
  group.map = old.map
  for (const key of ['header', 'footer'] as const) {
    group[key] = old[key]
    old[key] = undefined
    const element = group[key]
    if (!element) continue
    element.setDataGroup(group)
    if (!isSame) passGroupElement(element, old.map, old)
  }
}

export function removeGroupElements(group: DataGroup): void {
  for (const inner of group.groups) removeGroupElements(inner)
  for (const key of ['footer', 'header'] as const) removeGroupElement(group, key)
}

function removeGroupElement(group: DataGroup, key: GroupElement): void {
  const element = group[key]
  if (element?.parent instanceof RemElem) element.parent.removeChild(element)
  group[key] = undefined
  group.due[key] = true
}

/** Rows have gone or moved behind the part that is shown. A heading doesn't stay there without them. */
export function removeEmptyGroups(groups: readonly DataGroup[]): void {
  for (const group of groups) {
    removeEmptyGroups(group.groups)
    const { header, footer, expanded, firstRow } = group
    const isOnScreen = header !== undefined || footer !== undefined
    if (isOnScreen && expanded && !firstRow?.inPagination() && !firstInside(group)) removeGroupElements(group)
  }
}

/**
 * After a load or sort, groups have got headers and footers from those that stood at their places. But a header only
 * shows with the first row of its group, and a footer with the last one. `limit`: the position of the first row that
 * isn't shown.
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
      if (row.element) show(row.element, group.isVisible())
    }
  if (!owner) return
  if (header) show(header, owner.isVisible())
  if (footer) show(footer, owner.isVisible() && (group.expanded || !nestedFooters(map)))
}

function show(element: RemElem, isShown: boolean): void {
  element.style.display = isShown ? '' : 'none'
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
