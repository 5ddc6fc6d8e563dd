// The collections that a document holds, one for each that its schema declares. Each is made when somebody first asks
// for it.

import { Collection } from '../collection'
import type { Document } from '../document'
import { findDocumentClass } from '../documentClasses'

/**
 * Gives undefined only with dontCreate. Otherwise a missing collection is made and stored, so that
 * later calls get the same one. A name that the schema doesn't declare then ends in the error of
 * setColl.
 */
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
    // For a linked row this is the document that it shows, so children never get the row as their
    // parent.
    collection.parent = document.document
    // connectToParent finds the keys to hand down by this index.
    collection.index = index
    const contentClass = findDocumentClass(document.app.application, contentType)
    if (!collection.rowClass && contentClass) collection.setRowClass(contentClass)
    collection.orderBy = orderBy
  }
  const collections = (document.intProps.collections ??= new Map())
  if (collection) collections.set(name, collection)
  else collections.delete(name)
}
