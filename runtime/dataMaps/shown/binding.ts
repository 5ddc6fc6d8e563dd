// Which elements of the screen show which columns. A map can have a template, whose copies show the rows of a list. It
// can also have plain elements, which show the current row.

import type { ElementDescription } from '../../view/description'
import { setFromDesign } from '../../view/buildElement'
import { RemElem, showingOf } from '../../view/remElem'
import type { TreeNode } from '../../view/treeNode'
import type { DataGroup } from '../groups/dataGroup'
import type { DataColumn } from '../dataColumn'
import type { DataMap } from '../dataMap'
import type { DataRow } from '../dataRow'
import type { MissingRecordEvent, NavigateEvent } from '../../view/widgets/container'
import type { GroupElement } from '../groups/groupElements'

export interface ColumnLink {
  /** The element as it was declared. For a part of the template it is the original, never a copy. */
  element: RemElem
  prop: string
  /** `prop` is an entry of the element's style instead of a property. */
  style: boolean
  /** The element is part of the map's template. */
  template: boolean
  /** The element is part of the template of the map around this one. */
  templateParent: boolean
  /** The element is part of the template of the groups' headers or footers. */
  header: boolean
  footer: boolean
}

export interface ElementToUpdate {
  element: RemElem
  property: string
  style: boolean
}

const STYLE_PREFIX = 'style.'

/** Takes the template off the screen. Its parent gets a copy of it for each row. */
export function takeTemplate(map: DataMap, template: RemElem): void {
  const { headerTemplate, headerBox } = map
  const parent = boxOf(map, template)
  const isInHeader = headerTemplate !== undefined && template.isChildOf(headerTemplate)
  map.setListBox(isInHeader && headerBox ? headerBox : parent)
  if (isInHeader) map.headerSiblingID = map.templateSiblingID
  map.templateSiblingID = followerOf(template, parent)
  parent.removeChild(template)
}

/** Takes the template for the headers or footers of groups. That of the headers must be declared first. */
export function takeGroupTemplate(map: DataMap, template: RemElem): RemElem {
  const parent = boxOf(map, template)
  const follower = followerOf(template, parent)
  // A list can consist of headings and totals alone.
  if (!map.template && !(map.headerTemplate && template.isChildOf(map.headerTemplate))) {
    map.setListBox(parent)
    map.templateSiblingID = follower
  }
  // This template marked the end of the list. Now the element after it does.
  if (map.templateSiblingID === template.id) map.templateSiblingID = follower
  if (map.headerSiblingID === template.id) map.headerSiblingID = follower
  parent.removeChild(template)
  return parent
}

function followerOf(template: RemElem, { elements = [] }: RemElem): string | undefined {
  return elements[elements.indexOf(template) + 1]?.id
}

function boxOf(map: DataMap, { parent }: RemElem): RemElem {
  if (parent instanceof RemElem) return parent
  throw new Error(`The template of ${map.name} must stand in another element`)
}

export function setListBox(map: DataMap, box: RemElem): void {
  map.listBox = box
  box.dataMap = map
  if (!map.useWindow) {
    box.set('onNextPage', () => map.nextPage())
    return
  }
  box.set('onMissingRecord', ({ start, end }: MissingRecordEvent) => map.onMissingRecord(start, end))
  box.set('onNavigate', (event: NavigateEvent) => map.onNavigate(event))
  map.updateRowCount()
}

export function linkElementToColumn(map: DataMap, column: string, element: RemElem, property?: string): void {
  const data = map.columnsData.get(column)
  if (!data) {
    map.app.dttobj.addWarning(
      map.pid ?? '',
      `${element.name} can't show ${column}: ${map.name} has no such column`,
    )
    return
  }
  const style = property?.startsWith(STYLE_PREFIX) === true
  const outer = map.parentDatamap?.template
  data.elements.push({
    element,
    prop: style ? property.slice(STYLE_PREFIX.length) : (property ?? showingOf(element).property),
    style,
    template: isPartOf(element, map.template),
    templateParent: isPartOf(element, outer),
    header: isPartOf(element, map.headerTemplate),
    footer: isPartOf(element, map.footerTemplate),
  })
  letTypeDecimals(element, map.schema?.columns.get(column))
}

/** A number field without a step takes whole numbers only, and 12.50 would become 12. */
function letTypeDecimals(element: RemElem, { datatype, scale }: Partial<DataColumn> = {}): void {
  if (element.get('type') !== 'number' || element.get('step') !== undefined) return
  if (datatype === 'f' || datatype === 'd')
    element.set('step', datatype === 'd' && scale !== undefined ? 10 ** -scale : 'any')
}

/** The elements that show the row. `row`: null when there is no current row, and the elements have to be cleared. */
export function getElementsToUpdateForRow(
  map: DataMap,
  column: string,
  row: DataRow | null,
): ElementToUpdate[] {
  const links = map.columnsData.get(column)?.elements
  if (!links || links.length === 0) return []
  const found: ElementToUpdate[] = []
  for (const link of links) {
    const element = elementFor(map, link, row)
    if (element) found.push({ element, property: link.prop, style: link.style })
  }
  return found
}

/** The elements of a group's header or footer that show the column. */
export function getElementsToUpdateForGroup(
  map: DataMap,
  column: string,
  group: DataGroup,
  key: GroupElement,
): ElementToUpdate[] {
  return (map.columnsData.get(column)?.elements ?? []).flatMap((link) => {
    // The footer may be a part of the header, and so may the rows.
    const isMeant = !link.template && (key === 'footer' ? link.footer : link.header && !link.footer)
    const copy = isMeant ? group.map.get(link.element.id) : undefined
    return copy instanceof RemElem ? [{ element: copy, property: link.prop, style: link.style }] : []
  })
}

export function applyDefaults(map: DataMap, description: ElementDescription): void {
  if (description._xc !== true) return
  for (const [name, value] of Object.entries(description))
    if (!name.startsWith('_') && name !== 'id' && name !== 'oid' && name !== 'children')
      setFromDesign(map, name, value)
}

function elementFor(map: DataMap, link: ColumnLink, row: DataRow | null): RemElem | undefined {
  if (link.template) return row ? copyIn(row, link.element) : undefined
  if (link.header || link.footer) return undefined
  if (row !== map.row) return undefined
  const { parent, parentDatamap } = map
  if (link.templateParent) return parent?.map ? copyIn(parent, link.element) : undefined
  // A form beside nested lists shows the row that is current in all of them.
  return parentDatamap && parent !== parentDatamap.row ? undefined : link.element
}

function copyIn(row: DataRow, element: RemElem): RemElem | undefined {
  const copy: TreeNode | undefined = row.map?.get(element.id)
  return copy instanceof RemElem ? copy : undefined
}

function isPartOf(element: RemElem, template: RemElem | undefined): boolean {
  return template !== undefined && (element === template || element.isChildOf(template))
}
