// Saves of the phone that run on the cloud. After a save the phone's document is as the cloud has left it, with the
// values that the cloud has set and the errors that it has found.

import { isRecord } from '../../common/values'
import { Collection } from '../do/collection'
import type { CollectionSaveOptions } from '../do/collection'
import { Document } from '../do/document'
import type { DocumentClass } from '../do/documentClass'
import type { JsonOptions } from '../do/documentJson'
import type { DocumentSaveOptions } from '../do/saving'
import { mustAllowSave } from './documentAccess'
import { acceptedJson, visibleJson } from './documentFilter'
import type { Command, CommandResult } from './syncCmd'
import { InterruptedError } from './syncCmd'
import type { SyncDO } from './syncDO'

const MOST_LEVELS = 9999
/** How often a save is sent when the connection is lost each time. */
const ATTEMPTS = 3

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
  const command: Command = { id: 'remoteSave', opts: options, doc: document.intoJSON(SENT) }
  const answer = await saveOnce(plugin, command, {
    hasFailed: hasErrors,
    findStored: () => findStored(document),
  })
  document.loadFromJSON(answer)
  return document.getDocErrors().length === 0
}

export async function remoteSaveCollection(
  plugin: SyncDO,
  collection: Collection,
  options: CollectionSaveOptions,
): Promise<boolean> {
  const command: Command = { id: 'remoteSaveCollection', opts: options, coll: collection.intoJSON(SENT) }
  const answer = await saveOnce(plugin, command, {
    hasFailed: (sent) => !(sent as { ok: boolean }).ok,
    async findStored() {
      // They are stored together or not at all.
      for (const document of collection)
        if (document.isModified(0) && !(await findStored(document))) return null
      return { ok: true }
    },
  })
  const { ok, coll } = answer as { ok: boolean; coll?: unknown }
  // Found stored, they are as they were sent.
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

interface SaveCheck {
  /** Whether the cloud answered that it could not store. */
  readonly hasFailed: (answer: unknown) => boolean
  /** What the cloud would answer if the save had been stored; null if it wasn't. */
  readonly findStored: () => Promise<unknown>
}

/**
 * Sends a save until it has been answered. Without an answer it may have been stored all the same, so it is looked up
 * before it is sent again, and once more when the cloud then refuses it: the first one may still have been on its way.
 */
async function saveOnce(
  plugin: SyncDO,
  command: Command,
  { hasFailed, findStored }: SaveCheck,
): Promise<unknown> {
  for (let attempt = 1; ; attempt++) {
    try {
      const answer = await plugin.sendCommand(command)
      return attempt > 1 && hasFailed(answer) ? ((await findStored()) ?? answer) : answer
    } catch (error) {
      if (!(error instanceof InterruptedError) || attempt === ATTEMPTS || !(await plugin.sync.connect()))
        throw error
      const stored = await findStored()
      if (stored) return stored
    }
  }
}

function hasErrors(answer: unknown): boolean {
  return isRecord(answer) && Object.keys(answer).some((key) => key === '@s.error' || key.startsWith('@e.'))
}

/** The document as the cloud has it, when it has what was to be saved. */
async function findStored(document: Document): Promise<unknown> {
  const DocumentClass = document.constructor as DocumentClass
  const key = DocumentClass.schema.keys.map(({ name }) => [name, document.getColumn(name)])
  const stored = new DocumentClass(document.app, Object.fromEntries(key) as Record<string, unknown>)
  const found = await stored.load({ childLevel: 0, reload: true })
  if (document.deleted) return found ? null : document.intoJSON(SENT)
  if (!found) return null
  const json = stored.intoJSON(SENT)
  const wanted = document.intoJSON(SENT)
  const changed = document.inserted ? [] : [...(document.originalValues?.keys() ?? [])]
  return changed.every((name) => json[name] === wanted[name]) ? json : null
}

/** What a phone may choose. The cloud always validates by itself. */
function saveOptions(sent: unknown): DocumentSaveOptions & CollectionSaveOptions {
  const given = isRecord(sent) ? sent : {}
  const { childLevel } = given
  const isLevel = typeof childLevel === 'number' && Number.isSafeInteger(childLevel) && childLevel >= 0
  return {
    childLevel: isLevel ? Math.min(childLevel, MOST_LEVELS) : MOST_LEVELS,
    autoCommit: given.autoCommit === true,
  }
}
