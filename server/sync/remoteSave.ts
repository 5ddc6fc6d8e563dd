// Saves of the phone that run on the cloud. After a save the phone's document is as the cloud has left it, with the
// values that the cloud has set and the errors that it has found.

import { isRecord } from '../../common/values'
import { Collection } from '../do/collection'
import type { CollectionSaveOptions } from '../do/collection'
import { Document } from '../do/document'
import type { DocumentClass } from '../do/documentClass'
import type { JsonOptions } from '../do/documentJson'
import { ALL_LEVELS } from '../do/levels'
import type { DocumentSaveOptions } from '../do/documentSaving'
import { mustAllowSave } from './documentAccess'
import { acceptedJson, visibleJson } from './documentFilter'
import { changedDocuments, saveOnce, takeStored, takeValues } from './saveOnce'
import type { Command, CommandResult } from './syncCmd'
import type { SyncDO } from './syncDO'

const SENT: JsonOptions = {
  skipStatus: false,
  skipType: false,
  skipOriginals: false,
  skipNulls: false,
}
const ANSWERED: JsonOptions = { ...SENT, skipNulls: true }

export async function remoteSave(
  plugin: SyncDO,
  document: Document,
  options: DocumentSaveOptions,
): Promise<boolean> {
  const isRepeated = await takeStored(changedDocuments(document))
  const sent = document.intoJSON(SENT)
  const { answer, stored } = await saveOnce(
    plugin,
    { id: 'remoteSave', opts: options, doc: sent },
    { changed: changedDocuments(document), isRepeated, hasFailed: hasErrors },
  )
  document.loadFromJSON(stored ? sent : answer)
  takeValues(stored)
  return document.getDocErrors().length === 0
}

export async function remoteSaveCollection(
  plugin: SyncDO,
  collection: Collection,
  options: CollectionSaveOptions,
): Promise<boolean> {
  // New children are known by the keys of their parents, which a list doesn't give them before it is sent.
  for (const document of collection) if (document.isModified()) document.reconnectFK(ALL_LEVELS)
  const changed = (): Document[] => [...collection].flatMap(changedDocuments)
  const isRepeated = await takeStored(changed())
  const sent = collection.intoJSON(SENT)
  const { answer, stored } = await saveOnce(
    plugin,
    { id: 'remoteSaveCollection', opts: options, coll: sent },
    { changed: changed(), isRepeated, hasFailed: (result) => !(result as { ok: boolean }).ok },
  )
  if (stored) {
    collection.loadFromJSON(sent)
    takeValues(stored)
    collection.setOriginal({ childLevel: options.childLevel, updateRelatedProperties: true })
    return true
  }
  const { ok, coll } = answer as { ok: boolean; coll?: unknown }
  if (coll) collection.loadFromJSON(coll)
  return ok
}

export async function handleRemoteSave({ sync }: SyncDO, command: Command): Promise<CommandResult> {
  const session = sync.app
  const document = Document.fromJSON(session, acceptedJson(session, command.doc))
  const options = saveOptions(command.opts)
  await mustAllowSave(session, document)
  const answer = await sync.DO.fireOnRemoteCall(document, 'save', [options])
  if (answer) return { result: answer }
  await document.save(options)
  return { result: visibleJson(session, document.intoJSON(ANSWERED)) }
}

export async function handleRemoteSaveCollection({ sync }: SyncDO, command: Command): Promise<CommandResult> {
  const session = sync.app
  const collection = Collection.fromJSON(session, acceptedJson(session, command.coll))
  const documents = [...collection] as Document[]
  if (documents[0]) collection.setRowClass(documents[0].constructor as DocumentClass)
  for (const document of documents) await mustAllowSave(session, document)
  const options = saveOptions(command.opts)
  const answer = await sync.DO.fireOnRemoteCall(collection, 'save', [options])
  if (answer) return { result: answer }
  const ok = await collection.save(options)
  return { result: { ok, coll: visibleJson(session, collection.intoJSON(ANSWERED)) } }
}

function hasErrors(answer: unknown): boolean {
  return isRecord(answer) && Object.keys(answer).some((key) => key === '@s.error' || key.startsWith('@e.'))
}

/** What a phone may choose. The cloud always validates by itself. */
function saveOptions(sent: unknown): DocumentSaveOptions & CollectionSaveOptions {
  const given = isRecord(sent) ? sent : {}
  const { childLevel } = given
  const isLevel = typeof childLevel === 'number' && Number.isSafeInteger(childLevel) && childLevel >= 0
  return {
    childLevel: isLevel ? Math.min(childLevel, ALL_LEVELS) : ALL_LEVELS,
    autoCommit: given.autoCommit === true,
  }
}
