// What a document holds in its collections.

import type { Collection } from '../collection'
import type { Document } from '../document'
import type { CollDefinition } from '../documentSchema'
import { connect } from './ownership'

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

/** The document and everything below it. */
export function withDescendants(document: Document, childLevel: number): Document[] {
  const children = childLevel > 0 ? childDocuments(document) : []
  return [document, ...children.flatMap((child) => withDescendants(child, childLevel - 1))]
}

/** Gives the children the key values of their parents. */
export function reconnectFK(document: Document, childLevel: number): void {
  for (const [collection, definition] of childCollections(document))
    for (const child of collection) {
      connect(child, document, definition)
      if (childLevel > 1) child.reconnectFK(childLevel - 1)
    }
}
