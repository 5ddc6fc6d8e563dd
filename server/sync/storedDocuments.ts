// What the cloud has stored of the phone's documents, looked up once each.

import { sameKey } from '../../common/ids'
import type { Collection } from '../do/collection'
import type { Document } from '../do/document'

/**
 * A lookup climbs from a document to its parent by way of `find`, so siblings share one stored
 * parent and its collection, which is loaded only if it isn't yet. Documents without such a parent
 * are loaded by their own key.
 */
export class StoredDocuments {
  /**
   * By object, not by key. Null means looked up and not stored; a missing entry means not looked
   * up yet.
   */
  private readonly found = new Map<Document, Document | null>()

  async find(document: Document): Promise<Document | null> {
    const known = this.found.get(document)
    if (known !== undefined) return known
    const stored = await this.load(document)
    this.found.set(document, stored)
    return stored
  }

  private async load(document: Document): Promise<Document | null> {
    const { app, schema, parent, collection } = document
    // Children may be only to be had through their parent.
    if (parent && collection?.index !== undefined) {
      const siblings = await this.children(parent, collection.index)
      // A parent that isn't stored gives no siblings, hence null.
      return [...(siblings ?? [])].find((other) => hasSameKeys(document, other)) ?? null
    }
    const key = Object.fromEntries(schema.keys.map(({ name }) => [name, document.getColumn(name)]))
    // A new instance takes the stored values, so the phone's document keeps its own.
    const stored = new document.class(app, key)
    return (await stored.load({ childLevel: 0, reload: true })) ? stored : null
  }

  private async children(parent: Document, index: number): Promise<Collection | undefined> {
    const stored = await this.find(parent)
    const children = stored?.getColl(parent.schema.getCollDefinition(index)!.name)
    if (children && !children.loaded) await children.load()
    return children
  }
}

/**
 * All key columns must agree: (1, 2) and (1, 3) are different documents.
 */
function hasSameKeys(one: Document, other: Document): boolean {
  return one.schema.keys.every(({ name }) => sameKey(one.getColumn(name), other.getColumn(name)))
}
