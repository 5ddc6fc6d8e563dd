// Saves of the phone that run on the cloud. After a save the phone's document is as the cloud has left it, with the
// values that the cloud has set and the errors that it has found.

import { isNull, isRecord } from '../../common/values'
import { Collection } from '../do/collection'
import type { CollectionSaveOptions } from '../do/collection'
import { Document } from '../do/document'
import type { DocumentClass } from '../do/documentClass'
import type { DocumentJson, JsonOptions } from '../do/documentJson'
import type { DocumentSaveOptions } from '../do/saving'
import { mustAllowSave } from './documentAccess'
import { acceptedJson, visibleJson } from './documentFilter'
import type { Command, CommandResult } from './syncCmd'
import { InterruptedError } from './syncCmd'
import type { SyncDO } from './syncDO'

/** Begins the names under which JSON has the values before the changes. */
const ORIGINAL = '@o.'
const MOST_LEVELS = 9999
/** How often a save is sent when the connection is lost each time. */
const ATTEMPTS = 5
/** Milliseconds between two looks whether the phone can connect again. */
const CONNECT_PAUSE = 500

const SENT: JsonOptions = {
  skipStatus: false,
  skipType: false,
  skipOriginals: false,
  skipNulls: false,
}
const OWN: JsonOptions = { ...SENT, childLevel: 0 }
const ANSWERED: JsonOptions = { ...SENT, skipNulls: true }

export async function remoteSave(
  plugin: SyncDO,
  document: Document,
  options: DocumentSaveOptions,
): Promise<boolean> {
  const isRepeated = await takeStored(changedDocuments(document))
  const command: Command = { id: 'remoteSave', opts: options, doc: document.intoJSON(SENT) }
  const answer = await saveOnce(plugin, command, {
    changed: changedDocuments(document),
    isRepeated,
    hasFailed: hasErrors,
  })
  // Found stored, it is as it was sent, with what the cloud has added to it.
  document.loadFromJSON(answer ?? (await findStored(document)) ?? command.doc)
  return document.getDocErrors().length === 0
}

export async function remoteSaveCollection(
  plugin: SyncDO,
  collection: Collection,
  options: CollectionSaveOptions,
): Promise<boolean> {
  const changed = (): Document[] => [...collection].flatMap(changedDocuments)
  const isRepeated = await takeStored(changed())
  const command: Command = { id: 'remoteSaveCollection', opts: options, coll: collection.intoJSON(SENT) }
  const answer = await saveOnce(plugin, command, {
    changed: changed(),
    isRepeated,
    hasFailed: (sent) => !(sent as { ok: boolean }).ok,
  })
  if (!answer) return true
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

interface Save {
  /** They are stored together or not at all. */
  readonly changed: readonly Document[]
  /** Whether some of it was sent before and never answered. */
  readonly isRepeated: boolean
  /** Whether the cloud answered that it could not store. */
  readonly hasFailed: (answer: unknown) => boolean
}

/** As they were sent, without an answer ever since. The user may try again later, also with more changes. */
const unanswered = new WeakMap<Document, DocumentJson>()

/**
 * What an unanswered save has stored after all is neither new nor changed any more; what the user has changed since then
 * is. Tells whether there was such a save.
 */
async function takeStored(changed: readonly Document[]): Promise<boolean> {
  const repeated = changed.filter((document) => unanswered.has(document))
  for (const document of repeated) {
    const stored = document.deleted ? null : await loadStored(document)
    const sent = unanswered.get(document)!
    if (!stored || !(document.inserted || holdsChanges(stored.intoJSON(OWN), sent))) continue
    continueFrom(document, stored, sent)
    unanswered.delete(document)
  }
  return repeated.length > 0
}

function continueFrom(document: Document, stored: Document, sent: DocumentJson): void {
  const current = document.intoJSON(OWN)
  document.stopEvents()
  document.inserted = false
  document.loaded = true
  for (const property of document.schema.properties.filter((each) => each.isMaster())) {
    const { name } = property
    const value = stored.getColumn(name)
    // The cloud may have added to what the user left as it was.
    if (current[name] === sent[name]) document.assignValue(name, value)
    document.setOriginalValue(name, value)
  }
  document.startEvents()
}

/**
 * Sends a save until it has been answered. Without an answer it may have been stored all the same, so it is looked up
 * before it is sent again, and once more when the cloud then refuses it: the first one may still have been on its way.
 * Resolves with nothing when it was found stored.
 */
async function saveOnce(plugin: SyncDO, command: Command, save: Save): Promise<unknown> {
  const { changed, hasFailed } = save
  const sent = new Map(changed.map((document) => [document, document.intoJSON(OWN)]))
  let mayBeStored = save.isRepeated && changed.every((document) => unanswered.has(document))
  for (let attempt = 1; ; attempt++) {
    try {
      if (mayBeStored && (await areStored(changed))) break
      const answer = await plugin.sendCommand(command)
      if (mayBeStored && hasFailed(answer) && (await areStored(changed))) break
      for (const document of changed) unanswered.delete(document)
      return answer
    } catch (error) {
      if (!(error instanceof InterruptedError)) throw error
      // Where nothing tells whether it is stored, a second time could store it twice.
      if (!changed.some(hasKey)) throw error
      for (const [document, json] of sent) unanswered.set(document, json)
      if (attempt === ATTEMPTS || !(await reconnected(plugin))) throw error
      mayBeStored = true
    }
  }
  for (const document of changed) unanswered.delete(document)
  return undefined
}

/** False when that takes longer than a command may. */
async function reconnected({ sync, commandTimeout }: SyncDO): Promise<boolean> {
  const { clock } = sync.ports
  let isTimeUp = false
  const timer = clock.start(commandTimeout, () => (isTimeUp = true))
  try {
    while (!(await sync.connect())) {
      if (!sync.enabled || isTimeUp) return false
      await new Promise<void>((resolve) => clock.start(CONNECT_PAUSE, resolve))
    }
    return true
  } finally {
    clock.stop(timer)
  }
}

function hasErrors(answer: unknown): boolean {
  return isRecord(answer) && Object.keys(answer).some((key) => key === '@s.error' || key.startsWith('@e.'))
}

function changedDocuments(document: Document): Document[] {
  return document.getAllDocuments().filter((part) => part.isModified(0))
}

/** A key that only the database gives isn't known before the answer. */
function hasKey(document: Document): boolean {
  return !document.getPKs().some(isNull)
}

async function areStored(changed: readonly Document[]): Promise<boolean> {
  for (const document of changed.filter(hasKey)) {
    const stored = await findStored(document)
    if (document.deleted ? stored : !stored) return false
    if (stored && !document.inserted && !holdsChanges(stored, document.intoJSON(OWN))) return false
  }
  return true
}

function holdsChanges(stored: DocumentJson, sent: DocumentJson): boolean {
  const changed = Object.keys(sent).filter((key) => key.startsWith(ORIGINAL))
  return changed.every((key) => {
    const name = key.slice(ORIGINAL.length)
    return stored[name] === sent[name]
  })
}

/** The document's record as the cloud has it now. */
async function findStored(document: Document): Promise<DocumentJson | null> {
  return (await loadStored(document))?.intoJSON(SENT) ?? null
}

async function loadStored(document: Document): Promise<Document | null> {
  const key = Object.fromEntries(document.schema.keys.map(({ name }) => [name, document.getColumn(name)]))
  const stored = new document.class(document.app, key)
  return (await stored.load({ childLevel: 0, reload: true })) ? stored : null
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
