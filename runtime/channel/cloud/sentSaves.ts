// Does the saves that phones send, and answers with the documents as they are afterwards. README.md lists the cases.

import { generateUID24 } from '../../../common/ids'
import { asRecord, isRecord, wholeNumber } from '../../../common/values'
import { NamedPlaces } from '../../../common/workPlaces'
import type { Database } from '../../database/database'
import { Collection } from '../../documents/collection'
import type { CollectionSaveOptions } from '../../documents/collection'
import { Document } from '../../documents/document'
import { findDocumentClass } from '../../documents/documentClass'
import type { DocumentClass } from '../../documents/documentClass'
import { ALL_LEVELS } from '../../documents/levels'
import { StatusError } from '../../errors/statusError'
import { computeHash } from '../../fs/crypt'
import type { Session } from '../../session/session'
import { explainMissing, limitToRights, readRecords, takeStored } from './allowedSaves'
import { answerOnce, answerOrForget } from './answerOnce'
import type { Outcome } from './answerOnce'
import { mayWrite, RefusedError } from './documentAccess'
import { visibleJson } from './documentFilter'
import { IN_LIST } from './parentKeys'
import { mustHaveRoom, nameOf, userOf } from './saveLimits'
import { holdRecords } from './storedRecords'
import type { StoredRecords } from './storedRecords'
import type { Command, CommandResult } from '../syncCmd'
import { SentTexts } from '../sentTexts'
import type { SyncDO } from '../syncDO'
import { DOCUMENT_FORM, notText, serializeObject } from '../taggedValues'

const GONE = 410
/** The length of the ids that phones make. */
const REQUEST_ID_LENGTH = 24
/**
 * Saves that one visitor has running in a process, from all his phones together. They may wait for each other, as those of one
 * cart do, and each keeps a connection of the database meanwhile. Others need some, too.
 */
const MOST_AT_ONCE = 2
const places = new NamedPlaces(MOST_AT_ONCE)
/** The same for the saves of one record, to which many people may add something at once. */
const placesOfRecords = new NamedPlaces(MOST_AT_ONCE)

export function handleRemoteSave(plugin: SyncDO, command: Command): Promise<CommandResult> {
  const session = plugin.sync.app
  return saveOnce(session, command, [command.doc], async () => {
    const document = Document.fromJSON(session, notText(command.doc))
    if (command.isOfHook === true) document.intProps.isOfHook = true
    const { given, isSaved } = await saveSent(plugin, document, saveOptions(command.opts))
    if (given)
      return { answer: given instanceof Document ? savedJson(session, given) : given, isStored: true }
    if (!isSaved) for (const each of document.getAllDocuments()) explainMissing(each)
    // The phone takes a document without errors for stored, also when a hook has stopped the save.
    if (!isSaved && document.getDocErrors() === '') document.setError('The document was not saved')
    return { answer: savedJson(session, document), isStored: isSaved }
  })
}

function savedJson(session: Session, document: Document): unknown {
  const result = visibleJson(session, document.intoJSON(DOCUMENT_FORM))
  // Without an answer the phone would begin anew, again and again.
  if (result === undefined) throw new RefusedError(document.schema, 'load')
  return result
}

export function handleRemoteSaveCollection(plugin: SyncDO, command: Command): Promise<CommandResult> {
  const session = plugin.sync.app
  const sent = Array.isArray(command.coll) ? command.coll : []
  return saveOnce(session, command, sent, async () => {
    const collection = Collection.fromJSON(session, notText(sent))
    const [first] = collection as Iterable<Document>
    if (first) collection.setRowClass(first.class)
    const options = saveOptions(command.opts)
    const { given, isSaved } = await saveSent(plugin, collection, options)
    if (given instanceof Collection) {
      const ok = ([...given] as Document[]).every((document) => document.getDocErrors() === '')
      return { answer: { ok, coll: visibleJson(session, given.intoJSON(DOCUMENT_FORM)) }, isStored: true }
    }
    if (given) return { answer: given, isStored: true }
    const saved = collection.intoJSON(DOCUMENT_FORM) as unknown[]
    const coll = visibleJson(session, saved) as unknown[]
    // The phone would take the others out of its list.
    if (coll.length < saved.length) throw new RefusedError(collection.rowClass!.schema, 'load')
    // When documents are stored one by one, some may be stored although others have failed.
    return { answer: { ok: isSaved, coll }, isStored: isSaved || options.autoCommit }
  })
}

/** `given`: the answer of the app's own code, which may save in place of the cloud. */
async function saveSent(
  plugin: SyncDO,
  subject: Document | Collection,
  options: SentOptions,
): Promise<{ isSaved: boolean; given?: unknown }> {
  const { app } = subject
  const isList = subject instanceof Collection
  const documents: readonly Document[] = isList ? [...subject] : [subject]
  await holdRecords(subject.getAllDocuments())
  const stored = await readRecords(documents)
  const pieces = app.application.longWork.begin(app)
  for (const document of documents) {
    if (pieces.isOver()) await pieces.next()
    await limitToRights(document, stored, isList ? IN_LIST : undefined)
  }
  deleteOnce(stored)
  const given = await plugin.fireOnRemoteCall(subject, 'save', [options])
  if (given) return { isSaved: true, given }
  const isSaved = await subject.save(options)
  if (isSaved || options.autoCommit) await takeStored(subject.getAllDocuments())
  return { isSaved }
}

/** Hooks may give back what a record has cost. So it is deleted once, however often the phone names it. */
function deleteOnce(stored: StoredRecords): void {
  // Of several the topmost stays, since others may stand below it.
  const fromBelow = [...stored].filter(([document]) => document.deleted).toReversed()
  const deleted = new Map(fromBelow.map(([document, { record }]) => [record, document]))
  for (const [document, { record }] of stored)
    if (record && deleted.has(record) && deleted.get(record) !== document)
      document.collection?.remove(document)
}

/** The outcome of a save that the phone gives up: its answer, or nothing when it isn't stored and never will be. */
export async function handleSaveOutcome({ sync }: SyncDO, command: Command): Promise<CommandResult> {
  const store = storeOf(sync.app, command.class)
  if (isGone(sync.app, command.class)) return { sent: null }
  if (!store || !isRequestId(command.key)) throw new Error('There is no such save')
  await mustHaveRoom(sync.app, store)
  return { sent: await answerOrForget(sync.app, store, await ownId(sync.app, command.key, command)) }
}

/** A save without an id comes from a phone that doesn't repeat its saves. */
async function saveOnce(
  session: Session,
  command: Command,
  sent: readonly unknown[],
  save: () => Promise<Outcome>,
): Promise<CommandResult> {
  const { key, isBrief } = command
  const classes = new Set(sent.map((json) => (isRecord(json) ? json['@s.type'] : undefined)))
  for (const name of classes) mustBeWritable(session, name)
  const [first] = classes
  const store = storeOf(session, first)
  if (store) await mustHaveRoom(session, store, sent)
  const texts = new SentTexts(sent)
  const putsBack = isBrief === true
  const saveInTurn = async (): Promise<CommandResult> => {
    if (!store) return { result: (await save()).answer }
    const id = isRequestId(key) ? await ownId(session, key, command) : generateUID24()
    const answer = await answerOnce(session, store, id, async () => {
      const outcome = await save()
      const answer = serializeObject(outcome.answer)
      return { ...outcome, answer: putsBack ? texts.leaveOut(answer) : answer }
    })
    // A newer version of the app, in another tab of the phone, may have sent the same save before.
    return { sent: putsBack ? answer : texts.putBack(answer) }
  }
  const record = nameOfRecord(session, command.doc)
  return inTurnOfVisitor(session, () => (record ? placesOfRecords.run(record, saveInTurn) : saveInTurn()))
}

/** Names the stored record that is saved, or below which something is. */
function nameOfRecord(session: Session, sent: unknown): string | undefined {
  const json = asRecord(sent)
  const schema = classOf(session, json['@s.type'])?.schema
  if (!schema?.dmCode || json['@s.inserted']) return undefined
  return JSON.stringify([schema.dmCode, ...schema.keys.map(({ name }) => json[name])])
}

/** For work that writes rows of the visitor, whatever phones he has. */
export function inTurnOfVisitor<T>(session: Session, save: () => Promise<T>): Promise<T> {
  return places.run(userOf(session) ?? nameOf(session), save)
}

/**
 * Whoever gets to know the id of somebody else's save must not get its answer. When a save is sent again, its user may have
 * signed in, or the cloud may know more or less of him than at the first time. So the phone proves that it is the sender.
 * `user`: stands for whoever has made a change without a network.
 */
function ownId({ visitor }: Session, key: string, { proof, user }: Command): Promise<string> {
  return computeHash([key, isRequestId(proof) ? proof : (user ?? visitor)])
}

/** Making documents costs more than reading their message. So a stranger is refused before any are made. */
function mustBeWritable(session: Session, className: unknown): void {
  const found = classOf(session, className)
  if (isGone(session, className)) throw new StatusError(`Class ${className} not found`, GONE)
  if (found && !mayWrite(session, found.schema)) throw new RefusedError(found.schema, 'save')
}

/** The phone has an older version of the app. If it tried again, that would hold up its other changes. */
function isGone(session: Session, className: unknown): className is string {
  return typeof className === 'string' && !classOf(session, className)
}

function storeOf(session: Session, className: unknown): Database | undefined {
  const found = classOf(session, className)
  return found && new found(session).dataStore
}

function classOf({ application }: Session, name: unknown): DocumentClass | undefined {
  return typeof name === 'string' ? findDocumentClass(application, name) : undefined
}

function isRequestId(key: unknown): key is string {
  return typeof key === 'string' && key.length === REQUEST_ID_LENGTH
}

/** The options that a phone may set. The cloud always validates by itself. */
type SentOptions = Required<Pick<CollectionSaveOptions, 'childLevel' | 'autoCommit'>>

function saveOptions(sent: unknown): SentOptions {
  const given = asRecord(sent)
  return {
    childLevel: Math.min(wholeNumber(given.childLevel, ALL_LEVELS), ALL_LEVELS),
    autoCommit: given.autoCommit === true,
  }
}
