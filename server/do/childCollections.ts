// The collections that a document holds, one for each that its schema declares. They are made when somebody asks.

import { Collection } from './collection'
import type { Document } from './document'
import { findDocumentClass } from './documentClasses'
import type { CollDefinition } from './documentSchema'
import { connect } from './ownership'

export function getColl(document: Document, name: string, dontCreate: boolean): Collection | undefined {
  const known = document.intProps.collections?.get(name)
  if (known || dontCreate) return known
  const created = new Collection(document.app)
  document.setColl(name, created)
  return created
}

export function setColl(
  document: Document,
  which: string | number,
  collection: Collection | undefined,
): void {
  const definition = document.schema.getCollDefinition(which)
  if (!definition) throw new Error(`${document.schema.className} has no collection ${which}`)
  const { name, index, contentType, orderBy } = definition
  if (collection) {
    collection.parent = document.document
    collection.index = index
    const contentClass = findDocumentClass(document.app.application, contentType)
    if (!collection.rowClass && contentClass) collection.setRowClass(contentClass)
    collection.orderBy = orderBy
  }
  const collections = (document.intProps.collections ??= new Map())
  if (collection) collections.set(name, collection)
  else collections.delete(name)
}

/** The collections that exist, in the order of their definitions. */
export function childCollections(document: Document): [Collection, CollDefinition][] {
  const { collections } = document.intProps
  if (!collections) return []
  return document.schema.collections.flatMap((definition) => {
    const collection = collections.get(definition.name)
    return collection ? [[collection, definition] as [Collection, CollDefinition]] : []
  })
}

/** All documents in them, copied from the lists, so that the caller may move them. */
export function childDocuments(document: Document): Document[] {
  return childCollections(document).flatMap(([collection]) => [...collection])
}

/** Gives the children the key values of their parents. */
export function reconnectFK(document: Document, childLevel: number): void {
  for (const [collection, definition] of childCollections(document))
    for (const child of collection) {
      connect(child, document, definition)
      if (childLevel > 1) child.reconnectFK(childLevel - 1)
    }
}
