// A collection can show the documents of another one, as a screen's list shows those of the cart. It then has a linked
// row for each of them, which shares the document's state. What is changed, added or removed through one list changes
// in all of them.

import * as sorting from '../../dataMaps/searching/sorting'
import type { FormerRows } from '../../dataMaps/loading/fullLoad'
import * as listElements from '../../dataMaps/shown/listElements'
import * as loadedRows from '../../dataMaps/shown/loadedRows'
import type { Collection, CollectionLoadOptions } from '../collection'
import type { Document } from '../document'
import { getCurrentFilters } from '../loading/documentFilters'

/** Shows the documents of the other collection. Without one, the list is empty again and has documents of its own. */
export function setCollection(map: Collection, collection: Collection | undefined): void {
  if (collection === map.innerCollection || collection === map) return
  map.loadingData = true
  try {
    map.innerCollection?.linkedDataMaps.delete(map)
    map.innerCollection = undefined
    map.reuseElements()
    map.clear()
    if (collection) show(map, collection)
  } finally {
    map.loadingData = false
  }
  map.removeUnusedElements()
  map.setPosition(map.count > 0 ? 0 : null)
  map.initElement()
  if (map.count === 0) map.fireOnDataChange()
}

function show(map: Collection, collection: Collection): void {
  if (!collection.rowClass && map.rowClass) collection.setRowClass(map.rowClass)
  if (map.sortBy.length === 0 && collection.sortBy.length > 0) {
    map.orderBy = collection.orderBy
    map.groupBy = collection.groupBy
  }
  for (const document of collection) map.add(document, { takeOwnership: false })
  map.sort()
  collection.linkedDataMaps.add(map)
  map.innerCollection = collection
}

/** The children of a document that the list shows. Only they know their parent, and so what to load. */
export function shownChildren({ innerCollection: shown }: Collection): Collection | undefined {
  return shown && (shown.parent ? shown : shownChildren(shown))
}

export async function loadChildren(
  map: Collection,
  children: Collection,
  options: CollectionLoadOptions,
): Promise<void> {
  map.needReload = false
  await lendFilters(map, children, () => children.load(options))
}

/** Loads documents that other lists may show, too. */
export async function loadForAll(
  map: Collection,
  { reload, page }: CollectionLoadOptions,
  load: () => Promise<unknown>,
): Promise<void> {
  const { innerCollection } = map
  if (page && innerCollection) await goOn(map, innerCollection, page, load)
  else if (reload && !page) await holdingElements(map, load)
  else await load()
}

/** Further pages go on with what the other collection has loaded. */
async function goOn(
  map: Collection,
  other: Collection,
  page: number,
  load: () => Promise<unknown>,
): Promise<void> {
  const before = other.pages.get(page - 1)
  // A page by key begins after the last row of that one.
  if (before && !map.pages.get(page - 1)) map.pages.note(page - 1, before)
  await lendFilters(other, map, load)
}

/** The filters of the one list count for a load of the other, too. */
async function lendFilters(from: Collection, to: Collection, load: () => Promise<unknown>): Promise<void> {
  const lent = Object.entries(getCurrentFilters(from)).flatMap(([name, filters]) =>
    filters.map(({ v, or, qbe }) => to.addFilter(name, v, or, qbe)),
  )
  try {
    await load()
  } finally {
    for (const data of to.columnsData.values())
      data.filters = data.filters.filter((filter) => !lent.includes(filter))
  }
}

/** Another list whose load is about to bring the documents of this one. */
export function findLoading(map: Collection): Collection | undefined {
  let found: Collection | undefined
  sourceOf(map).updateUI((linked) => {
    if (linked !== map && linked.loadingData && !linked.loaded) found = linked
  })
  return found
}

/** The collection that has the documents. */
function sourceOf(map: Collection): Collection {
  return map.innerCollection ? sourceOf(map.innerCollection) : map
}

/** While the documents are loaded again, selects and other elements that show them through other lists keep what they have. */
async function holdingElements(map: Collection, load: () => Promise<unknown>): Promise<void> {
  const held: Collection[] = []
  sourceOf(map).updateUI((linked) => {
    if (linked !== map && !linked.isDataHeld) held.push(linked)
  })
  for (const linked of held) listElements.holdData(linked, true)
  try {
    await load()
  } finally {
    for (const linked of held) listElements.holdData(linked, false)
  }
}

/** Empties all lists that show the documents, and gives the rows that they had. */
export function setAside(map: Collection): FormerRows {
  const all: FormerRows[] = []
  sourceOf(map).updateUI((linked) => all.push(loadedRows.setAside(linked)))
  return {
    count: Math.max(...all.map(({ count }) => count)),
    keepPlace: () => all.forEach((rows) => rows.keepPlace()),
    close: () => all.forEach((rows) => rows.close()),
    bringBack: () => all.forEach((rows) => rows.bringBack()),
  }
}

/** Also sorts the lists that show the documents in the same order. */
export function sort(map: Collection, force: boolean): void {
  sorting.sort(map, force)
  for (const linked of map.linkedDataMaps)
    if (sorting.isSameOrder(map.sortBy, linked.sortBy)) linked.sort(force)
}

/** All documents have come anew, in the order of the list that has loaded them. Those that have another one sort them. */
export function sortOthers(loaded: Collection, source = loaded): void {
  if (source.innerCollection) sortOthers(loaded, source.innerCollection)
  else
    source.updateUI((map) => {
      if (sorting.isSameOrder(loaded.sortBy, map.sortBy)) return
      const visible = map.rows.filter((row) => row?.isVisible() !== false)
      sorting.sort(map, false, visible)
    })
}

/** For a list inside a row: shows the collection or document that the row has in the property `dataSource`. */
export function showSource(map: Collection, row: Document): void {
  const { dataSource } = map
  if (!dataSource) return
  if (row.schema.getCollDefinition(dataSource)) map.setCollection(row.getColl(dataSource))
  else map.document = row.getColumn(dataSource) as Document | null
}
