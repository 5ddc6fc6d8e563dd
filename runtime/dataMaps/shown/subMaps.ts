// Lists inside the rows of a list. Each row has its own copies of the inner maps, which show their rows in its element.

import { nextTurn } from '../../../common/turns'
import { RemElem } from '../../view/remElem'
import type { CloneMap } from '../../view/treeNode'
import type { View } from '../../view/view'
import type { DataMap } from '../dataMap'
import type { DataRow } from '../dataRow'
import { removeGroupElements } from '../groups/groupElements'
import { KeptElements, showInElement } from './keptElements'

/** Members that each map has for itself. Copies share everything else, hooks included. */
const OWN_STATE: ReadonlySet<string> = new Set([
  'id',
  'rows',
  'uiRows',
  'elements',
  'uiRecycleBin',
  'columnsData',
  'outputElements',
  'isDataHeld',
  'textSearches',
  'listWindow',
  'clientRefs',
  'pages',
  'ownChanges',
  'searched',
  'rowMaps',
  'rowGroups',
  'rowUpdates',
  'dataChanges',
  'hooks',
  'needReload',
  'isLoaded',
  'isClosed',
  'loadingData',
  'fullLoad',
  'lastSaves',
  'openParts',
  'isInLoadOrder',
  'oldRow',
  'ownPosition',
  'shownRows',
  'parent',
  'templateDataMap',
  'elapsedTimes',
])

export function cloneMap(source: DataMap, copies: CloneMap | undefined, view: View | undefined): DataMap {
  const MapClass = source.constructor as new (owner: object) => DataMap
  const copy = new MapClass(view ?? source.app)
  for (const [name, value] of Object.entries(source) as [string, unknown][])
    if (!OWN_STATE.has(name)) Reflect.set(copy, name, value)
  copy.view = view
  copy.register()
  copies?.set(source.id, copy)
  copy.pageLimit = source.pageSize
  copy.columnsData = new Map(
    [...source.columnsData].map(([name, { elements }]) => [name, { filters: [], elements: [...elements] }]),
  )
  copy.outputElements = [...source.outputElements]
  copy.templateDataMap = source
  copy.needReload = source.autoLoad
  for (const child of source.elements) {
    const childCopy = child.clone?.(copies, view)
    if (childCopy) copy.addPart(childCopy)
  }
  if (view) copy.setParent(view, source.parentElement ?? view)
  // The copy has its place on the screen by then.
  nextTurn(() => {
    if (copy.parentElement instanceof RemElem) copy.parentElement.dataMap = copy
    copy.refreshData()
  })
  return copy
}

/** `lists`: what the row's element holds already. */
export function cloneChildsForRow(map: DataMap, row: DataRow, lists?: ListElements): void {
  row.subDataMaps ??= subMapsOf(map).map((source) => copyForRow(map, source, row))
  for (const copy of row.subDataMaps) {
    placeList(map, copy, row)
    copy.uiRecycleBin = lists?.get(copy.template) ?? copy.uiRecycleBin
    copy.rowUpdates.noteDisorder()
    for (const inner of copy.uiRows) if (inner) showInElement(copy, inner)
  }
}

/** Elements in the lists inside a row, by the template of the list. They stay in the row's element when a load replaces the row. */
export type ListElements = ReadonlyMap<RemElem | undefined, KeptElements>

export function detachLists({ subDataMaps = [] }: DataRow): ListElements {
  return new Map(
    subDataMaps.map((map) => {
      if (map.useWindow || map.groups.length > 0) removeElements(map)
      else map.reuseElements()
      const { uiRecycleBin: kept } = map
      map.uiRecycleBin = new KeptElements()
      return [map.template, kept]
    }),
  )
}

function removeElements(map: DataMap): void {
  for (const row of map.uiRows) row?.removeElement()
  for (const group of map.groups) removeGroupElements(group)
}

/** The lists inside the row have their rows, but for those that load them by themselves. Until then these show what they did. */
export function removeUnusedInside({ subDataMaps = [] }: DataRow): void {
  for (const map of subDataMaps) if (!map.needReload && !map.loadingData) map.removeUnusedElements()
}

/** A recursive list also stands inside its own rows. */
function subMapsOf(map: DataMap): DataMap[] {
  const declared = map.elements.filter((child): child is DataMap => 'uiRows' in child)
  return map.recursive && map.templateDataMap ? [...declared, map.templateDataMap] : declared
}

function copyForRow(map: DataMap, source: DataMap, row: DataRow): DataMap {
  const copy = source.clone()
  copy.parent = row
  if (map.view) copy.setParent(map.view, map)
  if (copy.name) {
    if (copy.name in row)
      throw new Error(`No sub-map can have the name "${copy.name}": rows have their own use for it`)
    Reflect.set(row, copy.name, copy)
  }
  const RowClass = copy.getRowClass()
  for (const sourceRow of source) copy.add(new RowClass(copy, sourceRow))
  return copy
}

/** Places the list in the row's element, where the template has it. */
function placeList(map: DataMap, copy: DataMap, row: DataRow): void {
  const declared = copy.templateDataMap?.listBox
  if (!declared || !row.map) return
  let box = row.map.get(declared.id)
  if (!box && copy.templateDataMap === map.templateDataMap) {
    box = declared.clone(row.map, map.view)
    row.element?.appendChild(box)
  }
  if (box instanceof RemElem) copy.setListBox(box)
  for (const name of ['headerBox', 'footerBox'] as const) {
    const groupBox = row.map.get(copy.templateDataMap?.[name]?.id ?? '')
    if (groupBox instanceof RemElem) copy[name] = groupBox
  }
}
