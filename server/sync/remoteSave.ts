// The phone's half of a save. Afterwards its documents are as the cloud has left them, with the values that the cloud has
// set and the errors that it has found.

import { isRecord } from '../../common/values'
import type { Collection, CollectionSaveOptions } from '../do/collection'
import type { Document } from '../do/document'
import type { JsonOptions } from '../do/documentJson'
import type { DocumentSaveOptions } from '../do/documentSaving'
import { saveOnce } from './saveOnce'
import type { SyncDO } from './syncDO'

const SENT: JsonOptions = {
  skipStatus: false,
  skipType: false,
  skipOriginals: false,
  skipNulls: false,
}

export function remoteSave(
  plugin: SyncDO,
  document: Document,
  options: DocumentSaveOptions,
): Promise<boolean> {
  const command = { id: 'remoteSave', opts: options, doc: withoutLost(document.intoJSON(SENT)) }
  return saveOnce(plugin, command, document.schema.className, (answer) => {
    // Those of an earlier try are over.
    for (const part of document.getAllDocuments()) part.clearErrors()
    document.loadFromJSON(answer)
    return document.getDocErrors().length === 0
  })
}

export function remoteSaveCollection(
  plugin: SyncDO,
  collection: Collection,
  options: CollectionSaveOptions,
): Promise<boolean> {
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
 * New documents that were deleted again never reach the cloud: of the others some come back known by their order alone.
 * One goes all the same when there are stored documents below it, which are to be deleted.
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
