// The cloud's notes of changed documents, for phones that keep copies. A note names the document and holds no new values.
// Each phone gets the document as it is when the phone asks, if it may load it then.

import { jsonValue } from '../../../dataMaps/rows/rowJson'
import type { Database } from '../../../database/database'
import type { Document } from '../../../documents/document'
import { documentsOf } from '../../../documents/documents'
import { parseDNA } from '../../../documents/dna'
import type { DocumentClass } from '../../../documents/documentClass'
import { findDocumentClass } from '../../../documents/documentClasses'
import type { DocumentSchema } from '../../../documents/documentSchema'
import { lendStore } from '../../../documents/lentStores'
import { lockRow } from '../../../documents/saving/statements'
import type { Session } from '../../../session/session'
import { findRows, holdsInJson } from '../../cloud/documentAccess'
import {
  BOOKKEEPING_ROW,
  deleteExpiredMessages,
  loadMessages,
  storeProgress,
} from '../../messages/storedMessages'
import type { MessageFilters } from '../../messages/messageStore'
import { isWanted } from '../../messages/messages'
import type { Sync } from '../../sync'
import type { SyncDO } from '../../syncDO'
import type { SyncMessage } from '../../types'
import type { Changes, Standing } from '../copyKeeper'
import { loadCopies } from './copyPackages'

const DAY = 86_400
/**
 * The part of the notes' life for which a phone may stay away without having to load everything anew. Notes of one moment
 * don't end in the order of their ids, so this is less than all of it.
 */
const LONGEST_ABSENCE = 29 / 30

type Values = Readonly<Record<string, unknown>>

export interface Note {
  readonly dna: string
  readonly stt: 'I' | 'U' | 'D'
  /**
   * What the document held before, and holds now, in the columns on which the right to load it depends. Only who can load
   * it, or could before, hears of it.
   */
  readonly was?: Values | readonly Values[]
  readonly is?: Values
  /** A phone's save hook has made the change. */
  readonly isOfHook?: boolean
}

/** Each document that is being saved as it was stored before, for the copied classes whose rights depend on that. */
const storedBefore = new WeakMap<Document, Map<DocumentClass, Document>>()

/**
 * Finds out whose the document is that a save is about to write. It may have been read when it was somebody else's, or by a class
 * that doesn't know. Until the transaction ends nobody can give it to others.
 */
export async function readOwners(document: Document, classes: readonly DocumentClass[]): Promise<void> {
  const found = new Map<DocumentClass, Document>()
  for (const copied of copiedAs(document, classes)) {
    if (hasRowOf(document, copied) && owningColumns(document.app, copied).length === 0) continue
    const keys = copied.schema.keys.map(({ name }) => [
      name,
      document.getOriginalValue(nameIn(document, copied, name)),
    ])
    const stored = new copied(document.app, Object.fromEntries(keys))
    await lendStore(stored, document.dataStore, async () => {
      await lockRow(stored)
      if (await stored.load({ childLevel: 0, reload: true })) found.set(copied, stored)
    })
  }
  storedBefore.set(document, found)
}

/** The copied classes that have a table of the document, whatever class it has itself. */
function copiedAs({ schema }: Document, classes: readonly DocumentClass[]): DocumentClass[] {
  const tables = tablesOf(schema)
  return classes.filter(
    ({ schema: other }) =>
      other.datamodel === schema.datamodel && tablesOf(other).some((table) => tables.includes(table)),
  )
}

/** A document has a row in the table of each class that its own one extends, too. */
function tablesOf(schema: DocumentSchema | undefined): string[] {
  return schema ? [schema.dmCode ?? [], tablesOf(schema.baseMD)].flat() : []
}

/** Otherwise only the database tells whether it is one of that class, too: a person may be a customer, or not. */
function hasRowOf({ schema }: Document, { schema: { dmCode } }: DocumentClass): boolean {
  return dmCode !== undefined && tablesOf(schema).includes(dmCode)
}

/** What the document calls a property of the copied class. It may have another name for the same column. */
function nameIn({ schema }: Document, { schema: { columns } }: DocumentClass, name: string): string {
  const column = columns.get(name)?.dmCode
  if (schema.columns.get(name)?.dmCode === column) return name
  return schema.properties.find((own) => own.isMaster() && own.dmCode === column)?.name ?? name
}

/** Notes the change for each of these classes. */
export async function record(
  plugin: SyncDO,
  document: Document,
  classes: readonly DocumentClass[],
): Promise<unknown> {
  const { dataStore, syncChanges } = document
  if (!syncChanges) return undefined
  const copied = copiedAs(document, classes).filter(
    (other) => hasRowOf(document, other) || storedBefore.get(document)?.has(other),
  )
  if (copied.length === 0) return undefined
  const options: { topics?: unknown } = { topics: '*' }
  await document.onGetTopics?.(options)
  const { topics } = options
  if (topics === undefined) return undefined
  for (const body of copied.flatMap((other) => notesOf(document, other))) {
    // In another database the note could be lost while the change is stored.
    const message = { class: plugin.id, ttl: plugin.maxAge * DAY, topics, body, dataStore } as SyncMessage
    await plugin.sync.sendMessage(message)
  }
  return topics
}

/** Under another key it is another document for phones, and the former one is gone. */
function notesOf(document: Document, copied: DocumentClass): Note[] {
  const { app, inserted, deleted, originalValues, intProps } = document
  const { apart } = copied.schema
  const isUpdate = !inserted && !deleted
  if (isUpdate && apart.size > 0 && [...(originalValues?.keys() ?? [])].every((name) => apart.has(name)))
    return []
  const columns = owningColumns(app, copied)
  // As documents have them in JSON: a day must not become a moment.
  const written = (name: string, value: unknown): unknown => {
    const property = copied.schema.getPropDefinition(name)
    return property ? jsonValue(property, value, app) : value
  }
  const valuesOf = (read: (name: string) => unknown): Values =>
    Object.fromEntries(columns.map((name) => [name, written(name, read(name))]))
  const now = (name: string): unknown => document.getColumn(nameIn(document, copied, name))
  const before = (name: string): unknown => document.getOriginalValue(nameIn(document, copied, name))
  const nameOf = (read: (name: string) => unknown): string =>
    new copied(app, Object.fromEntries(copied.schema.keys.map(({ name }) => [name, read(name)]))).getDNA()
  const stored = storedBefore.get(document)?.get(copied)
  const was = valuesOf((name) => (stored ? stored.getColumn(name) : before(name)))
  const isKept = (name: string): boolean => !originalValues?.has(nameIn(document, copied, name))
  const dna = nameOf(now)
  const former = inserted ? dna : nameOf(before)
  const note: Note = {
    dna,
    stt: inserted ? 'I' : deleted ? 'D' : 'U',
    ...(!inserted && { was }),
    ...(!deleted && {
      is: valuesOf((name) => (stored && isKept(name) ? stored.getColumn(name) : now(name))),
    }),
    ...(intProps.isOfHook && { isOfHook: true }),
  }
  return former === dna ? [note] : [{ dna: former, stt: 'D', was }, note]
}

/** `database`: that of the notes. `classNames`: the classes of which the phone has copies. */
export async function findChanges(
  plugin: SyncDO,
  sent: unknown,
  database: Database,
  classNames: readonly string[],
): Promise<Omit<Changes, keyof Standing>> {
  const { sync } = plugin
  const { settled, last: newest } = await storeProgress(sync, plugin.id, database)
  const nothing = {
    documents: [],
    gone: [],
    position: settled,
    hasMore: false,
    queued: 0,
    isUnsettled: newest > settled,
  }
  const from = Number(sent)
  if (from === settled) return nothing
  const load = (filters: MessageFilters): Promise<SyncMessage[]> =>
    loadMessages(sync, plugin.id, filters, database)
  const isPosition = Number.isSafeInteger(from) && from >= BOOKKEEPING_ROW && from < settled
  // The note at the phone's position may have become part of a later one. The last one that is left up to there tells whether
  // later ones may have ended. The first row is no note, and tells since when there have been any.
  const [known] = isPosition ? await load({ toId: from, top: 1, isBackwards: true }) : []
  const earliest = sync.ports.clock.now().getTime() - plugin.maxAge * DAY * LONGEST_ABSENCE * 1000
  const options = { resync: !known || known.ts!.getTime() < earliest }
  await plugin.onResyncRequired?.(options)
  if (options.resync) {
    sync.run(() => deleteExpiredMessages(sync, plugin.id, database))
    return { ...nothing, isLost: true }
  }
  const notes = await load({
    fromId: from + 1,
    toId: settled,
    top: sync.maxMessages,
    topics: sync.topics,
  })
  const changed = byDocument(await wantedNotes(sync, notes))
  // An older version of the app may have noted changes of classes that this one no longer copies, and two definitions may
  // describe one database.
  for (const dna of changed.keys()) if (!classNames.includes(parseDNA(dna).className)) changed.delete(dna)
  const copies = await loadCopies(sync.app, [...changed.keys()])
  // Somebody may have written since the notes were read, and the documents have it already.
  const isByHook = notes.some(({ body }) => (body as Note).isOfHook)
  const now = isByHook ? await load({ fromId: from + 1, top: sync.maxMessages }) : []
  const lost = [...changed].filter(([dna]) => !copies.has(dna))
  const hasMore = notes.length === sync.maxMessages
  return {
    ...nothing,
    documents: [...copies.values()],
    // The notes also name documents that this phone may not load.
    ofHooks: now.length < sync.maxMessages ? changedByHooks(now).filter((dna) => copies.has(dna)) : [],
    gone: lost.flatMap(([dna, befores]) => (befores.some((was) => couldLoad(sync.app, dna, was)) ? dna : [])),
    position: hasMore ? notes.at(-1)!.id! : settled,
    hasMore,
    queued: hasMore ? settled - notes.at(-1)!.id! : 0,
  }
}

async function wantedNotes(sync: Sync, notes: readonly SyncMessage[]): Promise<SyncMessage[]> {
  const wanted: SyncMessage[] = []
  for (const note of notes) if (await isWanted(sync, note)) wanted.push(note)
  return wanted
}

export function concerns(session: Session, { body }: SyncMessage): boolean {
  const { dna, was, is } = body as Note
  return [was, is].flat().some((values) => values !== undefined && couldLoad(session, dna, values))
}

/** The names of the changed documents, each with what it was before its changes. */
function byDocument(notes: readonly SyncMessage[]): Map<string, Values[]> {
  const found = new Map<string, Values[]>()
  for (const { body } of notes) {
    const { dna, was } = body as Note
    const befores = found.get(dna) ?? []
    found.set(dna, befores)
    if (was) befores.push(...[was].flat())
  }
  return found
}

/** The names of the documents that nobody else has changed. */
function changedByHooks(notes: readonly SyncMessage[]): string[] {
  const bodies = notes.map(({ body }) => body as Note)
  const others = new Set(bodies.flatMap(({ dna, isOfHook }) => (isOfHook ? [] : dna)))
  return [...new Set(bodies.map(({ dna }) => dna))].filter((dna) => !others.has(dna))
}

function couldLoad(session: Session, dna: string, values: Values): boolean {
  const schema = findDocumentClass(session.application, parseDNA(dna).className)?.schema
  const conditions = schema && findRows(session, schema, 'load')
  return conditions ? holdsInJson(session, schema, conditions, values) : false
}

function owningColumns({ application }: Session, { schema }: DocumentClass): string[] {
  const load = documentsOf(application).cloudParts.get(schema.className)?.load
  const rows = typeof load === 'object' ? [load].flat() : []
  return [...new Set(rows.flatMap((own) => Object.keys(own)))]
}
