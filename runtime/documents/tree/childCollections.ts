// What a document holds in its collections.

import { sameKey } from '../../../common/ids'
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
      warnOfLostMove(child, document, definition)
      connect(child, document, definition)
      if (childLevel > 1) child.reconnectFK(childLevel - 1)
    }
}

/** Whoever has chosen another parent in a form would only see that it was saved. */
function warnOfLostMove(child: Document, parent: Document, { name: list, fks, pks }: CollDefinition): void {
  for (const [i, name] of fks.entries()) {
    const key = pks[i]!
    const isChosen = !child.inserted && child.originalValues?.has(name) && !parent.originalValues?.has(key)
    if (!isChosen || sameKey(child.getColumn(name), parent.getColumn(key))) continue
    const text = `${child.schema.className} keeps its ${name}: only "${list}.add" of the other parent moves it there`
    child.app.dttobj.addWarning('', text)
  }
}
