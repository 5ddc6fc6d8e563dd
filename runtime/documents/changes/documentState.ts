// Changes the state of a document, and of the rows that show it elsewhere.

import { followVisibility } from '../../dataMaps/rows/rowState'
import { inBackground } from '../../errors/inBackground'
import { childCollections, childDocuments } from '../tree/childCollections'
import type { Document } from '../document'
import { noteDeleted } from '../saving/edits'
import { ALL_LEVELS } from '../levels'
import { refreshRelated } from '../loading/relatedProperties'

export interface SetOriginalOptions {
  childLevel?: number
  /** Reads values of related documents anew when the keys that lead to them have changed. */
  updateRelatedProperties?: boolean
}

export function setInsertedFlag(document: Document, inserted: boolean): void {
  if (inserted === document.inserted) return
  if (inserted) document.initDefaults(true)
  document.intProps.inserted = inserted
  if (inserted) document.intProps.wasInserted = true
  if (document.onInserting && !document.freezeEvents)
    inBackground(document.app, () => document.onInserting?.())
  document.markAsChanged()
}

export function setUpdatedFlag(document: Document, updated: boolean): void {
  if (updated === document.updated) return
  document.intProps.originalValues = updated ? new Map() : undefined
  // Copies in the cache may be older than what was just saved, here or on the cloud.
  if (!updated) document.deleteFromCache()
  if (document.onUpdating && !document.freezeEvents) inBackground(document.app, () => document.onUpdating?.())
  document.markAsChanged()
}

export function setDeletedFlag(document: Document, deleted: boolean): void {
  if (deleted === document.deleted) return
  if (!document.freezeEvents && !document.getLock()) return
  changeVisibility(document, () => (document.intProps.deleted = deleted))
  // Somebody has stored it again.
  if (!deleted && document.freezeEvents) document.intProps.isGone = false
  // The user has deleted it, unless an answer of the cloud is being read.
  if (!document.freezeEvents) noteDeleted(document)
  if (document.onDeleting && !document.freezeEvents) inBackground(document.app, () => document.onDeleting?.())
  document.markAsChanged()
}

/** Hides the document and the rows that show it, except for rows that were hidden or shown by themselves. */
export function setHidden(document: Document, hidden: boolean): void {
  if (hidden !== document.hidden) changeVisibility(document, () => (document.uiProps.hidden = hidden))
}

function changeVisibility(document: Document, change: () => void): void {
  const before = new Map<Document, boolean>()
  document.updateUI((row) => before.set(row, row.isVisible()))
  change()
  for (const [row, wasVisible] of before) followVisibility(row, wasVisible)
}

export function isModified(document: Document, childLevel: number): boolean {
  const { inserted, deleted, updated, intProps } = document
  // The database doesn't have new documents yet, and has no longer what a save has deleted.
  const isAbsent = inserted || intProps.isGone === true
  if (deleted ? !isAbsent : isAbsent || updated) return true
  return childLevel > 0 && childDocuments(document).some((child) => child.isModified(childLevel - 1))
}

/** Whether a save leaves the document out, though not what is below it. */
export function isLeftAlone(document: Document): boolean {
  const { intProps, inserted, deleted, updated } = document
  return isGone(document) || (intProps.isLeftAlone === true && !inserted && !deleted && !updated)
}

/** Whether a save has deleted it in the database. */
export function isGone({ intProps, deleted }: Document): boolean {
  return deleted && intProps.isGone === true
}

export function setLoaded(document: Document, childLevel: number, loaded: boolean): void {
  document.loaded = loaded
  if (childLevel <= 0) return
  for (const { name } of document.schema.collections)
    document.getColl(name)?.setLoaded(childLevel - 1, loaded)
}

/** Counts the document as unchanged. A deleted one leaves its collection when the collection does the same. */
export function setOriginal(document: Document, given: SetOriginalOptions): void {
  const { childLevel = ALL_LEVELS, updateRelatedProperties = false } = given
  const { intProps } = document
  if (document.deleted) document.deleteFromCache()
  for (const [collection] of childCollections(document)) {
    // A new document has no children in the database.
    if (document.inserted) collection.loaded = true
    if (childLevel > 0) collection.setOriginal({ childLevel: childLevel - 1, updateRelatedProperties })
  }
  intProps.oldParent = document.parent
  intProps.oldCollection = document.collection
  document.loaded = true
  if (updateRelatedProperties)
    for (const name of Array.from(document.originalValues?.keys() ?? [])) refreshRelated(document, name)
  document.updated = false
  document.inserted = false
}

/** Takes back all changes. A new document is gone afterwards. */
export function restoreOriginal(document: Document, childLevel: number): void {
  document.stopEvents()
  document.deleted = document.inserted || document.intProps.isGone === true
  noteDeleted(document)
  for (const name of Array.from(document.originalValues?.keys() ?? []))
    document.setValue(name, document.getOriginalValue(name), false)
  document.clearErrors()
  const { oldCollection } = document.intProps
  if (oldCollection && oldCollection !== document.collection)
    oldCollection.add(document, { takeOwnership: true })
  if (childLevel > 0)
    for (const [collection] of childCollections(document)) collection.undoChanges(childLevel)
  document.startEvents()
}

export function clear(document: Document, childLevel: number): void {
  document.values = {}
  if (childLevel > 0) for (const [collection] of childCollections(document)) collection.clear()
  document.loaded = false
  document.inserted = false
  document.updated = false
  document.deleted = false
  document.clearErrors()
  if (document.onClear) inBackground(document.app, () => document.onClear?.())
}

/** Asks the class whether the document may be changed. The runtime keeps no locks itself. */
export function getLock(
  document: Document,
  parentLevel: number,
  userInfo: string,
  lockInfo: unknown,
): boolean {
  if (document.inserted || document.locked || parentLevel <= 0) return true
  return document.parent?.getLock(parentLevel - 1, userInfo, lockInfo) ?? true
}
