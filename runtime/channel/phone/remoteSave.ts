// Saves documents of the phone on the cloud. Afterwards they have the state that the cloud gives them, with the values
// it has set and the errors it has found.

import { isNull, isRecord } from '../../../common/values'
import type { Collection, CollectionSaveOptions } from '../../documents/collection'
import type { Document } from '../../documents/document'
import type { JsonOptions } from '../../documents/json/documentJson'
import { ALL_LEVELS } from '../../documents/levels'
import type { DocumentSaveOptions } from '../../documents/saving/documentSaving'
import { connectToParent } from '../../documents/tree/ownership'
import { saveOnce } from './saveOnce'
import type { SyncDO } from '../syncDO'
import { DOCUMENT_FORM } from '../taggedValues'

/** Whoever saves documents alone may hold much below them. */
const sentWith = ({ childLevel = ALL_LEVELS }: DocumentSaveOptions): JsonOptions => ({
  ...DOCUMENT_FORM,
  skipNulls: false,
  childLevel,
})

/** Gives what sends the document as it is now. What its user does later is for the next save. */
export function prepareSave(
  plugin: SyncDO,
  document: Document,
  options: DocumentSaveOptions,
): () => Promise<boolean> {
  placeNew(document)
  const doc = withoutLost(document.intoJSON(sentWith(options)))
  const command = { id: 'remoteSave', opts: options, doc }
  const take = (answer: unknown): boolean => {
    // The errors of an earlier attempt no longer count.
    const documents = document.getAllDocuments()
    for (const part of documents) part.clearErrors()
    const fillAgain = noteFilled(documents)
    document.loadFromJSON(answer)
    followKeys(documents)
    const isStored = document.getDocErrors().length === 0
    if (!isStored) fillAgain()
    return isStored
  }
  return () => saveOnce(plugin, command, document.schema.className, take)
}

/**
 * The cloud fills some columns of new documents by itself, and drops what the phone says of them. If it refuses the save before,
 * they get these values back. Without them nobody could save them again. What has none yet still gets that of the database.
 */
export function noteFilled(documents: readonly Document[]): () => void {
  const filled = documents
    .filter(({ inserted }) => inserted)
    .map((document) => [document, { ...document.values }] as const)
  return () => {
    for (const [document, values] of filled)
      for (const [name, value] of Object.entries(values))
        if (isNull(document.getColumn(name))) document.assignValue(name, value, false)
  }
}

export function prepareListSave(
  plugin: SyncDO,
  collection: Collection,
  options: CollectionSaveOptions,
): () => Promise<boolean> {
  placeNew(collection)
  const coll = withoutLost(collection.intoJSON(sentWith(options)))
  const [first] = collection
  const command = { id: 'remoteSaveCollection', opts: options, coll }
  const take = (answer: unknown): boolean => {
    const { ok, coll } = answer as { ok: boolean; coll?: unknown }
    const documents = collection.getAllDocuments()
    const fillAgain = noteFilled(documents)
    if (coll) collection.loadFromJSON(coll)
    followKeys(documents)
    if (!ok) fillAgain()
    return ok
  }
  return () => saveOnce(plugin, command, first!.schema.className, take)
}

/**
 * The database or a hook may give new documents other keys, so they are found in the answer by their places. Hooks may add
 * others, and take some out.
 */
function placeNew(subject: Document | Collection): void {
  for (const [place, document] of subject.getAllDocuments().entries())
    document.intProps.place = document.inserted ? place : undefined
}

/** What is still new wasn't saved with those above it, to which the cloud may have given other keys. */
function followKeys(documents: readonly Document[]): void {
  for (const document of documents) if (document.inserted) connectToParent(document)
}

/**
 * Leaves out new documents that were deleted again. The cloud needn't know them. One is sent all the same when stored
 * documents below it are to be deleted.
 */
function withoutLost(json: unknown): unknown {
  if (Array.isArray(json)) return json.map(withoutLost).filter((item) => !isLost(item))
  if (!isRecord(json)) return json
  return Object.fromEntries(Object.entries(json).map(([name, value]) => [name, withoutLost(value)]))
}

function isLost(json: unknown): boolean {
  if (!isRecord(json) || !json['@s.inserted'] || !json['@s.deleted']) return false
  return !Object.values(json).some((value) => Array.isArray(value) && value.length > 0)
}
