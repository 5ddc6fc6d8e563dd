// The stored messages of the channel and of each plugin. Each is kept in a database that its owner can choose.

import type { Database } from '../../database/database'
import type { Session } from '../../session/session'
import { BOOKKEEPING_ROW, MessageStore } from './messageStore'
import type { MessageFilters, StoreProgress } from './messageStore'
import type { Sync } from '../sync'
import type { SyncMessage } from '../types'

export { BOOKKEEPING_ROW }

type DatabaseClass = new (app: Session) => Database
/** A database class, its name if it is registered, or an instance. */
export type DataStoreChoice = string | DatabaseClass | Database

const instances = new WeakMap<Session, Map<string | DatabaseClass, Database>>()

export function openDataStore(session: Session, choice: DataStoreChoice | undefined): Database | undefined {
  if (choice === undefined || typeof choice === 'object') return choice
  const opened = instances.get(session) ?? new Map<string | DatabaseClass, Database>()
  instances.set(session, opened)
  const known = opened.get(choice)
  if (known) return known
  const Chosen =
    typeof choice === 'string'
      ? (session.application.classes.get(choice) as DatabaseClass | undefined)
      : choice
  if (!Chosen) return undefined
  const database = new Chosen(session)
  opened.set(choice, database)
  return database
}

export async function storeMessage(sync: Sync, message: SyncMessage): Promise<void> {
  await store(sync, message.class ?? '', message.dataStore).store(message)
  delete message.dataStore
}

export async function loadMessages(
  sync: Sync,
  handler: string,
  filters: MessageFilters,
  database?: Database,
): Promise<SyncMessage[]> {
  const plugin = sync.plugin(handler)
  const messages = await store(sync, handler, database).load(filters, (options) =>
    plugin ? plugin.fireOnMessagesLoading(options) : sync.onMessagesLoading?.(options),
  )
  if (handler) for (const message of messages) message.class = handler
  return messages
}

export function updateStoredMessage(sync: Sync, message: SyncMessage): Promise<void> {
  return store(sync, message.class ?? '').update(message)
}

export async function deleteStoredMessage(sync: Sync, { uid, class: handler }: SyncMessage): Promise<void> {
  if (uid) await store(sync, handler ?? '').delete({ uid })
}

export async function deleteExpiredMessages(sync: Sync, handler: string, database?: Database): Promise<void> {
  await store(sync, handler, database).delete({ expired: true })
}

export function storedMessageCount(sync: Sync, handler: string): Promise<number> {
  return store(sync, handler).count()
}

export function storeProgress(sync: Sync, handler: string, database?: Database): Promise<StoreProgress> {
  return store(sync, handler, database).progress()
}

/** What the phone has noted after its last synchronisation. */
export async function getLastSynchronization(
  sync: Sync,
  handler: string,
  database?: Database,
): Promise<{ id: unknown; ts: Date | undefined }> {
  const [row] = await store(sync, handler, database).load({ fromId: BOOKKEEPING_ROW, toId: BOOKKEEPING_ROW })
  if (!row) throw new Error('message with id = 1 not found')
  return { id: row.body, ts: row.ts }
}

/** `chosen`: another database than that of the channel or plugin. */
function store(sync: Sync, handler: string, chosen?: Database): MessageStore {
  const plugin = sync.plugin(handler)
  const database = chosen ?? (plugin ? plugin.dataStore : sync.dataStore)
  if (!database) throw new Error('dataStore undefined')
  return openMessages(sync, handler, database)
}

export function openMessages(sync: Sync, handler: string, database: Database): MessageStore {
  return new MessageStore(sync.app, database, handler + (sync.tenant ? `_${sync.tenant}` : ''))
}
