// Saves documents of the phone on the cloud. Afterwards they have the state that the cloud gives them, with the values
// it has set and the errors it has found.

import { asRecord, isRecord } from '../../../common/values'
import type { Collection, CollectionSaveOptions } from '../../documents/collection'
import type { Document } from '../../documents/document'
import type { JsonOptions } from '../../documents/json/documentJson'
import type { DocumentSaveOptions } from '../../documents/saving/documentSaving'
import { saveOnce } from './saveOnce'
import type { SyncDO } from '../syncDO'
import { DOCUMENT_FORM } from '../taggedValues'

const SENT: JsonOptions = { ...DOCUMENT_FORM, skipNulls: false }

export function remoteSave(
  plugin: SyncDO,
  document: Document,
  options: DocumentSaveOptions,
): Promise<boolean> {
  placeNew(document)
  const command = { id: 'remoteSave', opts: options, doc: withoutLost(document.intoJSON(SENT)) }
  return saveOnce(plugin, command, document.schema.className, (answer) => {
    // The errors of an earlier attempt no longer count.
    for (const part of document.getAllDocuments()) part.clearErrors()
    const sent = document.inserted ? command.doc : {}
    document.loadFromJSON(isRefused(answer) ? { ...valuesOf(document, sent), ...answer } : answer)
    return document.getDocErrors().length === 0
  })
}

function isRefused(answer: unknown): answer is Record<string, unknown> {
  return isRecord(answer) && Object.keys(answer).some((name) => name === '@s.error' || name.startsWith('@e.'))
}

/**
 * The cloud fills some columns of a new document by itself, and drops what the phone says of them. If it fails before, the
 * document keeps these values. Without them nobody could save it again. What has none yet still gets that of the database.
 */
function valuesOf({ schema }: Document, sent: unknown): Record<string, unknown> {
  return Object.fromEntries(Object.entries(asRecord(sent)).filter(([name]) => schema.getPropDefinition(name)))
}

export function remoteSaveCollection(
  plugin: SyncDO,
  collection: Collection,
  options: CollectionSaveOptions,
): Promise<boolean> {
  placeNew(collection)
  const coll = withoutLost(collection.intoJSON(SENT))
  const [first] = collection
  const command = { id: 'remoteSaveCollection', opts: options, coll }
  return saveOnce(plugin, command, first!.schema.className, (answer) => {
    const { ok, coll } = answer as { ok: boolean; coll?: unknown }
    if (coll) collection.loadFromJSON(coll)
    return ok
  })
}

/**
 * The database or a hook may give new documents other keys, so they are found in the answer by their places. Hooks may add
 * others, and take some out.
 */
function placeNew(subject: Document | Collection): void {
  for (const [place, document] of subject.getAllDocuments().entries())
    document.intProps.place = document.inserted ? place : undefined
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
