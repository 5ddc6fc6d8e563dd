// The cloud's notes of changed documents, for phones that keep copies. A note names the document and holds no new values.
// Each phone gets the document as it is when the phone asks, if it may load it then.

import type { Application } from '../../application/application'
import type { Document } from '../../documents/document'
import { documentsOf } from '../../documents/documents'
import type { DocumentSchema } from '../../documents/documentSchema'
import { loadByDNA } from '../../documents/dna'
import type { Session } from '../../session/session'
import { findRows, holds } from '../cloud/documentAccess'
import { visibleJson } from '../cloud/documentFilter'
import { BOOKKEEPING_ROW, loadMessages, storeProgress } from '../messages/storedMessages'
import type { Command } from '../syncCmd'
import type { SyncDO } from '../syncDO'
import type { SyncMessage } from '../types'
import type { Changes } from './copyKeeper'

const DAY = 86_400
const NOTE_LIFE = 30 * DAY
/**
 * Seconds for which a phone may stay away without having to load everything anew. Notes of one moment don't end in the
 * order of their ids, so this is less than their life.
 */
const LONGEST_ABSENCE = NOTE_LIFE - DAY

interface Note {
  readonly dna: string
  readonly stt: 'I' | 'U' | 'D'
  /**
   * What the document held before in the columns on which the right to load it depends. Only who could load it then
   * hears that it is gone.
   */
  readonly was?: Readonly<Record<string, unknown>>
}

/** Turns copies on, on the cloud of an app that has classes with the service "synchronization". */
export function keepCopies(application: Application): void {
  application.copies = { record, changes: findChanges }
}

async function record(plugin: SyncDO, document: Document): Promise<unknown> {
  const { schema, inserted, deleted, dataStore } = document
  if (!schema.services.includes('synchronization')) return undefined
  if (!document.isModified(0) || !document.syncChanges) return undefined
  // In another database the note could be lost while the change is stored.
  if (!dataStore || plugin.dataStore?.schema.name !== dataStore.schema.name)
    throw new Error(`Copies of ${schema.className} need a channel that uses its database`)
  const options: { topics?: unknown } = { topics: '*' }
  await document.onGetTopics?.(options)
  const { topics } = options
  if (topics === undefined) return undefined
  const body: Note = {
    dna: document.getDNA(),
    stt: inserted ? 'I' : deleted ? 'D' : 'U',
    ...(!inserted && { was: formerOwners(document) }),
  }
  const message = { class: plugin.id, ttl: NOTE_LIFE, topics, body, dataStore } as SyncMessage
  await plugin.sync.sendMessage(message)
  return topics
}

async function findChanges(plugin: SyncDO, command: Command): Promise<Changes> {
  const { sync } = plugin
  const { settled } = await storeProgress(sync, plugin.id)
  const nothing = { documents: [], gone: [], position: settled, hasMore: false }
  const from = Number(command.from)
  if (from === settled) return nothing
  // The first row is no note, and stays when the notes after it have gone.
  const notes =
    Number.isSafeInteger(from) && from > BOOKKEEPING_ROW
      ? await loadMessages(sync, plugin.id, { fromId: from, toId: settled, top: sync.maxMessages + 1 })
      : []
  // The note at the phone's position is read again. Without it, later ones may be gone as well.
  const [last] = notes
  const earliest = sync.ports.clock.now().getTime() - LONGEST_ABSENCE * 1000
  if (last?.id !== from || last.ts!.getTime() < earliest) {
    sync.run(() => plugin.deleteExpiredMessages())
    return { ...nothing, isLost: true }
  }
  const documents: unknown[] = []
  const gone: string[] = []
  for (const [dna, befores] of byDocument(notes.slice(1))) {
    const { json, schema } = await loadVisible(sync.app, dna)
    if (json) documents.push(json)
    else if (befores.some((was) => couldLoad(sync.app, schema, was))) gone.push(dna)
  }
  return {
    documents,
    gone,
    position: notes.at(-1)!.id!,
    hasMore: notes.length > sync.maxMessages,
  }
}

/** The names of the changed documents, each with what it was before its changes. */
function byDocument(notes: readonly SyncMessage[]): Map<string, Record<string, unknown>[]> {
  const found = new Map<string, Record<string, unknown>[]>()
  for (const { body } of notes) {
    const { dna, was } = body as Note
    const befores = found.get(dna) ?? []
    found.set(dna, befores)
    if (was) befores.push(was)
  }
  return found
}

async function loadVisible(
  session: Session,
  dna: string,
): Promise<{ schema: DocumentSchema; json?: unknown }> {
  const document = await loadByDNA(session, dna, { skipLoad: true })
  const { schema } = document
  const conditions = findRows(session, schema, 'load')
  if (!conditions) return { schema }
  // A load that fails must not look like a document that is gone.
  const isThere = await document.load({ childLevel: 0, reload: true })
  if (!isThere || !holds(conditions, (name) => document.getColumn(name))) return { schema }
  const json = document.intoJSON({ skipStatus: false, skipType: false, childLevel: 0 })
  return { schema, json: visibleJson(session, json) }
}

function couldLoad(session: Session, schema: DocumentSchema, was: Record<string, unknown>): boolean {
  const conditions = findRows(session, schema, 'load')
  return conditions !== null && holds(conditions, (name) => was[name])
}

function formerOwners(document: Document): Record<string, unknown> {
  const { schema, app } = document
  const load = documentsOf(app.application).cloudParts.get(schema.className)?.load
  const rows = typeof load === 'object' ? [load].flat() : []
  const columns = new Set(rows.flatMap((own) => Object.keys(own)))
  return Object.fromEntries([...columns].map((name) => [name, document.getOriginalValue(name)]))
}
