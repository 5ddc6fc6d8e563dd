// The keys by which documents belong to those above them.

import type { Document } from '../../documents/document'
import type { CollDefinition } from '../../documents/documentSchema'
import type { RowCondition } from './documentAccess'

/**
 * A document's place below another one, by the keys that it has from there. When a save makes order 8 of order 7, its lines are
 * stored with `{ Order: 7 }`, which is `before`, and the save writes `{ Order: 8 }`, which is `after`.
 */
export interface Place {
  readonly before?: RowCondition | undefined
  readonly after?: RowCondition | undefined
}

/** The place of each document in a list that is saved. */
export const IN_LIST: Place = {}

/** The place of the document's children. */
export function placeBelow(
  document: Document,
  definition: CollDefinition,
  record: Document | undefined,
): Place {
  const { inserted, deleted, originalValues } = document
  const sent = keysBelow(document, definition)
  if (inserted && !deleted) return { before: sent, after: sent }
  const stored = keysAsStored(document, definition, record)
  const hasNewKey = !deleted && definition.pks.some((name) => originalValues?.has(name))
  return hasNewKey ? { before: stored ?? sent, after: sent } : { before: stored, after: stored }
}

/** The conditions that make a document a child of the one above it. */
export function keysOfParent({ parent, collection }: Document): RowCondition | undefined {
  const definition =
    collection?.index === undefined ? undefined : parent?.schema.getCollDefinition(collection.index)
  return parent && definition && keysBelow(parent, definition)
}

/**
 * The keys that children of the document have. Only its own key can be taken from the phone, which could name anything else.
 * `record`: the stored document, if it is known.
 */
export function keysAsStored(
  document: Document,
  definition: CollDefinition,
  record: Document | undefined,
): RowCondition | undefined {
  const isByKey = definition.pks.every((name) => document.schema.getPropDefinition(name)?.pk)
  if (isByKey) return keysBelow(document, definition, (name) => document.getOriginalValue(name))
  return record && keysBelow(record, definition)
}

/** Without keys nothing tells to which parent a record belongs. */
function keysBelow(
  parent: Document,
  { fks, pks }: CollDefinition,
  valueOf = (name: string): unknown => parent.getColumn(name),
): RowCondition | undefined {
  return fks.length > 0 ? new Map(fks.map((fk, i) => [fk, valueOf(pks[i]!)])) : undefined
}
