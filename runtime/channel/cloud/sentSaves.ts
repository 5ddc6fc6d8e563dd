// Does the saves that phones send, and answers with the documents as they are afterwards.

import { asRecord, isRecord, wholeNumber } from '../../../common/values'
import { NamedPlaces } from '../../../common/workPlaces'
import type { Database } from '../../database/database'
import { databaseForNotes } from '../../database/otherDatabases'
import { StatementError } from '../../database/statementError'
import { Collection } from '../../documents/collection'
import type { CollectionSaveOptions } from '../../documents/collection'
import { Document } from '../../documents/document'
import { findDocumentClass } from '../../documents/documentClass'
import type { DocumentClass } from '../../documents/documentClass'
import { ALL_LEVELS } from '../../documents/levels'
import { GoneError } from '../../documents/saving/refusal'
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
  return saveOnce(session, command, [command.doc], async (gone) => {
    const document = Document.fromJSON(session, notText(command.doc))
    const options = saveOptions(command.opts)
    if (command.isOfHook === true) document.intProps.isOfHook = true
    const documents = document.getAllDocuments()
    await holdRecords(documents)
    await mustAllowSave(document, new StoredRecords(documents))
    deleteOnce(document.getAllDocuments(), gone)
    const given = await plugin.fireOnRemoteCall(document, 'save', [options])
    if (given)
      return { result: given instanceof Document ? savedJson(session, given) : given, isStored: true }
    const isStored = await document.save(options)
    if (isStored) await takeStored(document.getAllDocuments())
    else mustBeRefused(document)
    if (!isStored) for (const saved of document.getAllDocuments()) explainMissing(saved)
    // The phone takes a document without errors for stored, also when a hook has stopped the save.
    if (!isStored && document.getDocErrors() === '') document.setError('The document was not saved')
    return { result: savedJson(session, document), isStored }
  })
}

/** A save that only others have undone can be done again. */
function mustBeRefused({ intProps: { saveError } }: Document): void {
  if (saveError instanceof GoneError) throw saveError
  if (saveError instanceof StatementError && saveError.isDeadlock) throw saveError
}

/**
 * Hooks may give back what a record has cost. So it is deleted once, however often the phone names it, and the save fails when
 * others are faster. `gone`: the record for which it has failed before. One that is there again had gone with another one that
 * the save deletes.
 */
function deleteOnce(documents: readonly Document[], gone: string | undefined): void {
  const found = documents.filter(({ intProps }) => intProps.found)
  // Of several the topmost stays, since others may stand below it.
  const fromBelow = found.filter((one) => one.deleted).toReversed()
  const deleted = new Map(fromBelow.map((one) => [one.intProps.found, one]))
  const mustExist = gone === undefined || !deleted.has(gone)
  for (const one of found) {
    const kept = deleted.get(one.intProps.found)
    if (kept === one) one.intProps.mustExist = mustExist
    else if (kept) one.collection?.remove(one)
  }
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
  return saveOnce(session, command, sent, async (gone) => {
    const collection = Collection.fromJSON(session, notText(sent))
    const documents = [...collection] as Document[]
    if (documents[0]) collection.setRowClass(documents[0].constructor as DocumentClass)
    await holdRecords(collection.getAllDocuments())
    const records = new StoredRecords(collection.getAllDocuments())
    const pieces = session.application.longWork.begin(session)
    for (const document of documents) {
      if (pieces.isOver()) await pieces.next()
      await mustAllowSave(document, records, {})
    }
    deleteOnce(collection.getAllDocuments(), gone)
    const options = saveOptions(command.opts)
    const given = await plugin.fireOnRemoteCall(collection, 'save', [options])
    if (given instanceof Collection) {
      const ok = ([...given] as Document[]).every((document) => document.getDocErrors() === '')
      return { result: { ok, coll: visibleJson(session, given.intoJSON(DOCUMENT_FORM)) }, isStored: true }
    }
    if (given) return { result: given, isStored: true }
    const ok = await collection.save(options)
    if (ok || options.autoCommit) await takeStored(collection.getAllDocuments())
    else documents.forEach(mustBeRefused)
    const saved = collection.intoJSON(DOCUMENT_FORM) as unknown[]
    const coll = visibleJson(session, saved) as unknown[]
    // The phone would take the others out of its list.
    if (coll.length < saved.length) throw new RefusedError(collection.rowClass!.schema, 'load')
    // When documents are stored one by one, some may be stored although others have failed.
    return { result: { ok, coll }, isStored: ok || options.autoCommit }
  })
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
  routine: (gone?: string) => Promise<SaveResult>,
): Promise<CommandResult> {
  const { key, isBrief } = command
  const classes = new Set(sent.map((json) => (isRecord(json) ? json['@s.type'] : undefined)))
  for (const name of classes) mustBeWritable(session, name)
  const [first] = classes
  const store = storeOf(session, first)
  if (store) await mustHaveRoom(session, store, Math.max(sent.length, piecesOf(session, sent)))
  const texts = new SentTexts(sent)
  const putsBack = isBrief === true
  const save = async (gone?: string): Promise<SaveResult> => {
    try {
      return await routine(gone)
    } catch (error) {
      // Others were faster. Now that is known before any hook runs.
      if (error instanceof GoneError) return save(error.dna)
      throw error
    }
  }
  const saveInTurn = async (): Promise<CommandResult> => {
    if (!store || !isRequestId(key)) return { result: (await save()).result }
    const answer = await answerOnce(session, store, await ownId(session, key, command), async () => {
      const { result, isStored } = await save()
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
function saveOptions(sent: unknown): Required<Pick<CollectionSaveOptions, 'childLevel' | 'autoCommit'>> {
  const given = asRecord(sent)
  return {
    childLevel: Math.min(wholeNumber(given.childLevel, ALL_LEVELS), ALL_LEVELS),
    autoCommit: given.autoCommit === true,
  }
}
