// Does the saves that phones send, and answers with the documents as they are afterwards.

import { generateUID24 } from '../../../common/ids'
import { asRecord, isRecord, wholeNumber } from '../../../common/values'
import { NamedPlaces } from '../../../common/workPlaces'
import type { Database } from '../../database/database'
import { databaseForNotes } from '../../database/otherDatabases'
import { Collection } from '../../documents/collection'
import type { CollectionSaveOptions } from '../../documents/collection'
import { Document } from '../../documents/document'
import { findDocumentClass } from '../../documents/documentClass'
import type { DocumentClass } from '../../documents/documentClass'
import { ALL_LEVELS } from '../../documents/levels'
import { StatusError, TOO_MANY } from '../../errors/statusError'
import { computeHash } from '../../fs/crypt'
import type { Session } from '../../session/session'
import { explainMissing, mustAllowSave, takeStored } from './allowedSaves'
import { answerOnce, answerOrForget } from './answerOnce'
import { mayWrite, RefusedError } from './documentAccess'
import { visibleJson } from './documentFilter'
import { holdRecords } from './heldRecords'
import { forNetwork, mayUse } from './limits'
import type { Limit } from './limits'
import { StoredRecords } from './storedRecords'
import type { Command, CommandResult } from '../syncCmd'
import { SentTexts } from '../sentTexts'
import type { SyncDO } from '../syncDO'
import { DOCUMENT_FORM, notText, serializeObject } from '../taggedValues'

const GONE = 410
/** The length of the ids that phones make. */
const REQUEST_ID_LENGTH = 24
/** Documents that a user may save in an hour, and all guests of a network together. It may be that of a mobile carrier. */
const MOST_SAVED = 5000
/** The same for all together who have signed in from one network. */
const MOST_OF_USERS = 20_000
/** The same for one guest. */
const MOST_OF_GUEST = 1000
const SHARE_OF_GUEST = 25
/** What a guest with a cart may save when others of his network have used up its limit. */
const MOST_OF_KNOWN = 200
/** A document counts once for each piece of so many characters. */
const PIECE = 4000
/** The same for what binary columns get from somebody who has signed in: a day's pictures may come at once. */
const PIECE_OF_PICTURE = 100_000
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
    const { given, isSaved } = await save(plugin, document, saveOptions(command.opts))
    if (given)
      return { result: given instanceof Document ? savedJson(session, given) : given, isStored: true }
    if (!isSaved) for (const each of document.getAllDocuments()) explainMissing(each)
    // The phone takes a document without errors for stored, also when a hook has stopped the save.
    if (!isSaved && document.getDocErrors() === '') document.setError('The document was not saved')
    return { result: savedJson(session, document), isStored: isSaved }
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
    const { given, isSaved } = await save(plugin, collection, options)
    if (given instanceof Collection) {
      const ok = ([...given] as Document[]).every((document) => document.getDocErrors() === '')
      return { result: { ok, coll: visibleJson(session, given.intoJSON(DOCUMENT_FORM)) }, isStored: true }
    }
    if (given) return { result: given, isStored: true }
    const saved = collection.intoJSON(DOCUMENT_FORM) as unknown[]
    const coll = visibleJson(session, saved) as unknown[]
    // The phone would take the others out of its list.
    if (coll.length < saved.length) throw new RefusedError(collection.rowClass!.schema, 'load')
    // When documents are stored one by one, some may be stored although others have failed.
    return { result: { ok: isSaved, coll }, isStored: isSaved || options.autoCommit }
  })
}

interface SaveOutcome {
  /** The answer of the app's own code, which may save in place of the cloud. */
  readonly given?: unknown
  readonly isSaved: boolean
}

async function save(
  plugin: SyncDO,
  subject: Document | Collection,
  options: SentOptions,
): Promise<SaveOutcome> {
  await holdRecords(subject.getAllDocuments())
  const records = new StoredRecords(subject.getAllDocuments())
  if (subject instanceof Document) await mustAllowSave(subject, records)
  else await mustAllowAll(subject, records)
  await deleteOnce(subject.getAllDocuments(), records)
  const given = await plugin.fireOnRemoteCall(subject, 'save', [options])
  if (given) return { given, isSaved: true }
  const isSaved = await subject.save(options)
  if (isSaved || options.autoCommit) await takeStored(subject.getAllDocuments())
  return { isSaved }
}

async function mustAllowAll(collection: Collection, records: StoredRecords): Promise<void> {
  const pieces = collection.app.application.longWork.begin(collection.app)
  for (const document of [...collection] as Document[]) {
    if (pieces.isOver()) await pieces.next()
    await mustAllowSave(document, records, {})
  }
}

/** Hooks may give back what a record has cost. So it is deleted once, however often the phone names it. */
async function deleteOnce(documents: readonly Document[], records: StoredRecords): Promise<void> {
  if (!documents.some(({ deleted }) => deleted)) return
  const named = new Map<string, Document[]>()
  for (const document of documents) {
    const name = document.inserted ? undefined : (await records.of(document))?.getDNA()
    if (name) named.set(name, [...(named.get(name) ?? []), document])
  }
  for (const same of named.values()) {
    // The topmost, since others may stand below it.
    const kept = same.find(({ deleted }) => deleted)
    for (const other of same) if (kept && other !== kept) other.collection?.remove(other)
  }
}

/** The outcome of a save that the phone gives up: its answer, or nothing when it isn't stored and never will be. */
export async function handleSaveOutcome({ sync }: SyncDO, command: Command): Promise<CommandResult> {
  const store = storeOf(sync.app, command.class)
  if (isGone(sync.app, command.class)) return { sent: null }
  if (!store || !isRequestId(command.key)) throw new Error('There is no such save')
  await mustHaveRoom(sync.app, store)
  return { sent: await answerOrForget(sync.app, store, await ownId(sync.app, command.key, command)) }
}

interface SaveResult {
  result: unknown
  isStored: boolean
}

/** A save without an id comes from a phone that doesn't repeat its saves. */
async function saveOnce(
  session: Session,
  command: Command,
  sent: readonly unknown[],
  routine: () => Promise<SaveResult>,
): Promise<CommandResult> {
  const { key, isBrief } = command
  const classes = new Set(sent.map((json) => (isRecord(json) ? json['@s.type'] : undefined)))
  for (const name of classes) mustBeWritable(session, name)
  const [first] = classes
  const store = storeOf(session, first)
  if (store) await mustHaveRoom(session, store, Math.max(sent.length, piecesOf(session, sent)))
  const texts = new SentTexts(sent)
  const putsBack = isBrief === true
  const saveInTurn = async (): Promise<CommandResult> => {
    if (!store) return { result: (await routine()).result }
    const id = isRequestId(key) ? await ownId(session, key, command) : generateUID24()
    const answer = await answerOnce(session, store, id, async () => {
      const { result, isStored } = await routine()
      const answer = serializeObject(result)
      return { answer: putsBack ? texts.leaveOut(answer) : answer, isStored }
    })
    // A newer version of the app, in another tab of the phone, may have sent the same save before.
    return { sent: putsBack ? answer : texts.putBack(answer) }
  }
  const record = recordOf(session, command.doc)
  return inTurnOfVisitor(session, () => (record ? placesOfRecords.run(record, saveInTurn) : saveInTurn()))
}

/** Names the stored record that is saved, or below which something is. */
function recordOf(session: Session, sent: unknown): string | undefined {
  const json = asRecord(sent)
  const schema = classOf(session, json['@s.type'])?.schema
  if (!schema?.dmCode || json['@s.inserted']) return undefined
  return JSON.stringify([schema.dmCode, ...schema.keys.map(({ name }) => json[name])])
}

function piecesOf(session: Session, sent: readonly unknown[]): number {
  const isKnown = userOf(session) !== undefined
  let pictures = 0
  const texts = JSON.stringify(sent, function weigh(this: Record<string, unknown>, name, value: unknown) {
    const isPicture =
      isKnown &&
      typeof value === 'string' &&
      value.length > PIECE &&
      classOf(session, this['@s.type'])?.schema.columns.get(name.replace('@o.', ''))?.datatype === 'bl'
    if (!isPicture) return value
    pictures += value.length
    return undefined
  })
  return Math.ceil(texts.length / PIECE + pictures / PIECE_OF_PICTURE)
}

/** For work that writes rows of the visitor, whatever phones he has. */
export function inTurnOfVisitor<T>(session: Session, save: () => Promise<T>): Promise<T> {
  return places.run(userOf(session) ?? nameOf(session), save)
}

/** Each save leaves its answer in the database for a while, and a guest's cart stays there, too. */
async function mustHaveRoom(session: Session, store: Database, documents = 1): Promise<void> {
  const use = { amount: documents }
  const notes = databaseForNotes(session, store)
  if (await mayUse(session, notes, limitsOf(session), use)) return
  if (await session.application.knowsGuest?.(session)) {
    const own = { id: `saves of known guest ${nameOf(session)}`, most: MOST_OF_KNOWN }
    if (await mayUse(session, notes, [own], use)) return
  }
  throw new StatusError('Too many saves: try again later', TOO_MANY)
}

/**
 * Whoever saves without end is stopped by himself. A guest can become another one each time, and then keeps those from
 * beginning who are new in his network, but nobody who has signed in or filled a cart.
 */
function limitsOf(session: Session): Limit[] {
  const user = userOf(session)
  return user === undefined
    ? [
        { id: `saves of guest ${nameOf(session)}`, most: MOST_OF_GUEST, share: SHARE_OF_GUEST },
        ...forNetwork(session, 'save', MOST_SAVED),
      ]
    : [{ id: `saves of ${user}`, most: MOST_SAVED }, ...forNetwork(session, 'saves of users', MOST_OF_USERS)]
}

function userOf({ application, visitor }: Session): string | undefined {
  return application.userOf?.(visitor)
}

/** Somebody unknown has only his connection. Otherwise all of his kind would count as one. */
function nameOf({ visitor, id }: Session): string {
  return Object.keys(visitor).length > 0 ? JSON.stringify(visitor) : id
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
