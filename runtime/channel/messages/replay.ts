// After each connection both ends send the stored messages that the other one lacks. The phone sends those without an
// acknowledgement. The cloud sends those after the last one that the phone knows.

import { isRecord } from '../../../common/values'
import { turnEnded } from '../../../common/turns'
import { filterByTopics, isForSomebody, sendMessageToProxy } from './messages'
import {
  BOOKKEEPING_ROW,
  deleteExpiredMessages,
  getLastId,
  getLastSynchronization,
  loadMessages,
} from './storedMessages'
import type { Sync } from '../sync'
import { setSynchronized } from './synchronized'
import type { SyncMessage } from '../types'

/** The phone asks the cloud for the messages after the last one that it has. */
export async function requestStoredMessages(sync: Sync, handler: string): Promise<void> {
  const { id: from, ts } = await getLastSynchronization(sync, handler)
  sync.sendToProxy('sync', { from, ts, class: handler })
}

/** The cloud answers that request. */
export async function syncRequested(sync: Sync, params: unknown): Promise<void> {
  if (!isRecord(params) || !isForSomebody(sync, params.class)) return
  const handler = typeof params.class === 'string' ? params.class : ''
  if (sync.sendingStoredMessages.has(handler)) return
  const from = Number(params.from)
  // The first row of the table is no message, so an empty phone begins after it.
  if (!sync.lastMessageSent.has(handler))
    sync.lastMessageSent.set(handler, from > 0 ? Math.trunc(from) : BOOKKEEPING_ROW)
  sync.run(() => deleteExpiredMessages(sync, handler))
  const plugin = sync.plugin(handler)
  await (plugin ? plugin.sendStoredMessages() : sendStoredMessages(sync, ''))
}

/** False when the connection is down or breaks, or when the same replay is running already. */
export async function sendStoredMessages(sync: Sync, handler: string): Promise<boolean> {
  sync.perfLog.loadingStarted(handler)
  sync.checkConnection()
  if (!sync.isConnected() || sync.sendingStoredMessages.has(handler)) return false
  sync.sendingStoredMessages.add(handler)
  try {
    const complete = await sendPages(sync, handler)
    sync.perfLog.loadingEnded(handler)
    return complete
  } catch (error) {
    sync.perfLog.loadingEnded(handler, error)
    throw error
  } finally {
    sync.sendingStoredMessages.delete(handler)
  }
}

async function sendPages(sync: Sync, handler: string): Promise<boolean> {
  const topics = sync.isServer ? { topics: sync.topics } : {}
  const plugin = sync.plugin(handler)
  let fromId = (sync.lastMessageSent.get(handler) ?? BOOKKEEPING_ROW) + 1
  if (!sync.lastMessageSent.has(handler)) sync.lastMessageSent.set(handler, BOOKKEEPING_ROW)
  for (;;) {
    if (plugin) plugin.hasMissed = false
    // This id is read before the page. Messages that are stored later reach the phone in the normal way.
    const lastId = sync.isServer ? await getLastId(sync, handler) : 0
    const started = sync.ports.clock.now()
    const page = await loadMessages(sync, handler, { fromId, top: sync.maxMessages, ...topics })
    sync.perfLog.diffQuery(handler, started)
    for (const message of page) {
      // Each message has its own turn, so that other traffic can go on during a long replay.
      await turnEnded()
      if (!sync.isConnected()) return false
      await sendStoredMessage(sync, handler, message)
    }
    fromId = (page.at(-1)?.id ?? fromId - 1) + 1
    // Messages that a paused plugin has missed are in the store, so it is read again.
    if (page.length === sync.maxMessages || plugin?.hasMissed) continue
    if (plugin) plugin.paused = false
    sync.sendingStoredMessages.delete(handler)
    const reached = Math.max(lastId, sync.sentAhead.get(handler) ?? 0)
    sync.sentAhead.delete(handler)
    sync.messagesStoredWhenPaused.clear()
    // Only now has the phone everything, even if the last messages weren't for it.
    if (sync.isServer) await setSynchronized(sync, handler, reached)
    return true
  }
}

async function sendStoredMessage(sync: Sync, handler: string, message: SyncMessage): Promise<void> {
  if (!sync.isServer) {
    sendMessageToProxy(sync, message)
  } else if (sync.messagesStoredWhenPaused.delete(message.uid ?? '')) {
    // The phone has sent this message during the replay, or has received it when it was made.
  } else if (await filterByTopics(sync, message)) {
    sendMessageToProxy(sync, message, true)
  } else {
    sync.perfLog.diffMessage(handler, 'Skipped')
  }
}
