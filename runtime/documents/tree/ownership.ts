// Documents come into a collection and leave it. A document belongs to at most one; wherever else it is shown, a linked
// row stands for it.

import * as rowList from '../../dataMaps/rows/rowList'
import type { AddOptions } from '../../dataMaps/rows/rowList'
import { DataRow } from '../../dataMaps/dataRow'
import type { RowValues } from '../../dataMaps/dataRow'
import { isSameOrder } from '../../dataMaps/searching/sorting'
import { inBackground } from '../../errors/inBackground'
import type { AddDocumentOptions, Collection } from '../collection'
import type { Document } from '../document'
import type { CollDefinition } from '../documentSchema'

/** The list through which the user adds the document, and the place that he wants there. */
interface Caller {
  map: Collection
  position: number | undefined
}

export function add(
  collection: Collection,
  data: Document | RowValues,
  options: AddDocumentOptions,
  caller?: Caller,
): Document {
  const { innerCollection } = collection
  const { takeOwnership, position, ...place } = options
  caller ??= { map: collection, position }
  if (innerCollection) return add(innerCollection, data, { takeOwnership, ...place }, caller)

  // The values may also be those of columns that the caller's list has added.
  const isExtended = caller.map.rowClass?.prototype instanceof collection.getRowClass()
  const given = data instanceof DataRow ? data : (isExtended ? caller.map : collection).createRow(data)
  const owner = given.collection
  // A document moves from one parent's children to another's. A plain list only shows documents that belong elsewhere.
  const mayMove = owner === collection || (collection.parent !== undefined && owner?.parent !== undefined)
  const takes = takeOwnership ?? (!owner || mayMove)
  const shownAt = position === undefined ? place : { ...place, position }
  if (!takes) return addRow(collection, createLinkedRow(collection, given), shownAt, caller)
  // A document of another class is copied.
  const document = collection.createRow(given.document)
  const isHere = document.collection === collection && collection.findDoc(document) >= 0
  // It may belong elsewhere, and only be shown here.
  const isShownHere = document.uiProps.refDocuments?.some(({ uiProps }) => uiProps.datamap === collection)
  if (isHere || isShownHere) removeRows(collection, document)
  if (!isHere) document.collection?.remove(document)
  addRow(collection, document, shownAt, caller)
  if (!isHere) takeOver(collection, document)
  return document
}

export function remove(collection: Collection, row: Document): void {
  const { document } = row
  if (collection.innerCollection) {
    collection.innerCollection.remove(document)
    return
  }
  if (collection.findDoc(document) < 0) return
  removeRows(collection, document)
  if (document.collection !== collection) return
  const { parent, intProps } = document
  // A child that was read from JSON learns only now where an undone move brings it back.
  if (parent && !intProps.oldParent && !document.inserted)
    Object.assign(intProps, { oldParent: parent, oldCollection: collection })
  document.collection = undefined
  if (!parent || parent.freezeEvents) return
  if (parent.onChildRemoved) inBackground(document.app, () => parent.onChildRemoved?.(collection, document))
  parent.markAsChanged()
}

/** Makes a row of this collection that shows the document, or the one that another row shows. */
function createLinkedRow(collection: Collection, shown: Document): Document {
  const RowClass = collection.rowClass ?? shown.class
  const row = new RowClass(collection)
  row.intProps = shown.intProps
  row.uiProps = { datamap: collection, document: shown }
  ;(shown.uiProps.refDocuments ??= []).push(row)
  return row
}

function takeOver(collection: Collection, document: Document): void {
  const { parent } = collection
  if (parent) {
    document.parent = parent
    // A new document and one from another parent get this parent's keys. Children that are read have them already.
    if ((document.inserted || document.loaded) && !parent.freezeEvents) connectToParent(document)
    if (parent.onChildAdded && !parent.freezeEvents)
      inBackground(document.app, () => parent.onChildAdded?.(collection, document))
  }
  // Only a move from one parent to another can be taken back.
  if (!document.intProps.oldParent) document.intProps.oldCollection = undefined
  document.markAsChanged()
}

/** Gives the child of a collection the keys of its parent. */
export function connectToParent({ document }: Document): void {
  const { parent, index } = document.collection ?? {}
  const definition = index === undefined ? undefined : parent?.schema.getCollDefinition(index)
  if (parent && definition) connect(document, parent, definition)
}

export function connect(child: Document, parent: Document, { fks, pks }: CollDefinition): void {
  for (const [i, name] of fks.entries()) child.setValue(name, parent.getColumn(pks[i]!))
}

function addRow(collection: Collection, row: Document, place: AddOptions, caller: Caller): Document {
  rowList.add(collection, row, place)
  for (const map of collection.linkedDataMaps) {
    const linked = createLinkedRow(map, row)
    // The caller gets the document itself, also to set the columns that his list has added.
    if (map === caller.map) linked.uiProps.values = row.uiProps.values ??= {}
    addRow(map, linked, placeIn(map, row, place, caller), caller)
  }
  return row
}

/**
 * Lists with the caller's order show the document where the caller wants it. Others put it where it belongs in their
 * own.
 */
function placeIn(map: Collection, row: Document, place: AddOptions, caller: Caller): AddOptions {
  const { position: placeAbove, ...own } = place
  const { index } = own
  // What is added at the end comes last in every list.
  if (caller.position === undefined && index === undefined) return place
  const isSame = isSameOrder(map.sortBy, caller.map.sortBy)
  const isByValue = !isSame && map.sortBy.length > 0
  const wanted = isByValue ? map.findRowPosition(row, index) : isSame ? caller.position : placeAbove
  if (wanted === undefined) return own
  // Each list may have its own hidden rows, so that places differ.
  const position = Math.min(wanted, map.count)
  if (isByValue || (index === undefined && position < map.count)) map.isInLoadOrder = false
  return { ...place, position }
}

/** Removes the document's rows from the collection and from all that show its documents. */
function removeRows(collection: Collection, document: Document): void {
  collection.updateUI((map) => {
    const row = map.rows[map.findDoc(document)]
    if (!row) return
    rowList.remove(map, row)
    if (row !== document) row.close()
  })
}
