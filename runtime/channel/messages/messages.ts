// Messages that the app and the plugins exchange over the channel.

import { generateUID24 } from '../../../common/ids'
import { isNull, isRecord } from '../../../common/values'
import { storeMessage, deleteStoredMessage, loadMessages } from './storedMessages'
import { setSynchronized } from './synchronized'
import type { Sync } from '../sync'
import { topicsMatches } from './topics'
import type { SyncMessage } from '../types'

const MOST_REMEMBERED = 1000

/** Sends a message. One that is to be kept is stored before anybody gets it. */
export async function sendMessage(sync: Sync, message: SyncMessage): Promise<void> {
  stamp(sync, message)
  if (isPersistent(message)) await storeMessage(sync, message)
  if (message.ack && message.fromProxy) sync.sendToProxy('ack', message.uid)
  dispatch(sync, message)
}

/** `isReplayed`: the message comes from the store, in its order. */
export function sendMessageToProxy(sync: Sync, message: SyncMessage, isReplayed = false): void {
  const persistent = isPersistent(message)
  if (sync.isClientProxy()) {
    sync.checkConnection()
    if (persistent) message.ack = true
  }
  const { dataStore: _dataStore, fromProxy: _fromProxy, ...sent } = message
  // A message that is held back or dropped stays in the store. The next replay sends it.
  if (!sync.sendToProxy('msg', sent) || !persistent) return
  const handler = message.class ?? ''
  sync.perfLog.diffMessage(handler, 'Sent')
  if (sync.isServer) {
    if (isReplayed) markSent(sync, handler, message.id)
    else phoneHas(sync, message)
  } else if (message.uid) {
    sync.lastMessageSent.set(handler, message.id ?? 0)
    sync.messagesToAck.set(message.uid, message)
  }
}

/** Handles a message from the other end. */
export async function messageArrived(sync: Sync, message: SyncMessage, febe: boolean): Promise<void> {
  if (!isRecord(message) || !isForSomebody(sync, message.class)) return
  const handler = message.class ?? ''
  // Only this side may set these fields, whatever the sender has written.
  message.febe = febe || undefined
  message.fromProxy = true
  delete message.dataStore
  if (sync.isServer) delete message.id
  if (message.ts) message.ts = new Date(message.ts)
  if (!isPersistent(message)) {
    await takeIn(sync, message)
    return
  }
  sync.perfLog.diffMessage(handler, 'Received')
  await sync.arrivals.run(async () => {
    if (await isKnown(sync, message)) {
      // The message is known already, so its acknowledgement has got lost.
      if (message.ack) sync.sendToProxy('ack', message.uid)
      return
    }
    try {
      await takeIn(sync, message)
      if (!sync.isServer) remember(sync, message)
    } catch (error) {
      sync.failedMessages.add(handler)
      throw error
    }
  })
}

/**
 * The phone has received everything up to this id. It only notes that once it has handled the messages; otherwise the
 * next replay brings them again.
 */
export function replayEnded(sync: Sync, handler: string, lastId: number): Promise<void> {
  const { socket } = sync
  return sync.arrivals.run(async () => {
    // After a new connection nobody knows any more what was refused before it.
    if (sync.socket === socket && !sync.failedMessages.has(handler))
      await setSynchronized(sync, handler, lastId)
  })
}

export async function acknowledged(sync: Sync, uid: string): Promise<void> {
  const message = sync.messagesToAck.get(uid)
  if (!message) return
  sync.messagesToAck.delete(uid)
  await deleteStoredMessage(sync, message)
  sync.perfLog.diffMessage(message.class ?? '', 'Acknowledged')
}

/**
 * Whether the message concerns this end of the channel. Its topics and the hook decide, and for a phone also what it
 * may hear.
 */
export async function filterByTopics(sync: Sync, message: SyncMessage): Promise<boolean> {
  const options = { match: topicsMatches(message.topics, sync.topics) }
  const plugin = sync.plugin(message.class)
  await (plugin
    ? plugin.fireOnMessageFiltering(message, options)
    : sync.onMessageFiltering?.(message, options))
  const { application } = sync.app
  return options.match && (!sync.isServer || (await application.mayHear?.(sync.app, message)) === true)
}

/**
 * Whether the phone names an existing plugin, or none. Each plugin has a table of messages, and a phone must not cause
 * others.
 */
export function isForSomebody(sync: Sync, handler: unknown): boolean {
  if (!sync.isServer || isNull(handler) || handler === '') return true
  return typeof handler === 'string' && sync.plugin(handler) !== undefined
}

export function isPersistent({ ttl }: SyncMessage): boolean {
  return typeof ttl === 'number' && ttl > 0
}

async function takeIn(sync: Sync, message: SyncMessage): Promise<void> {
  const plugin = sync.plugin(message.class)
  if (plugin) await plugin.onProxyMessage(message)
  else if (!sync.isServer) await sync.onMessage?.(message)
  // This message would reach the phones of other people, so it needs permission.
  else if (await sync.app.application.mayRelay?.(sync.app, message)) await sendMessage(sync, message)
  else sync.warn('A message of a phone was refused: the app says of none that it may reach others')
}

function stamp(sync: Sync, message: SyncMessage): void {
  message.sender ??= sync.senderId
  message.uid ??= generateUID24()
  message.device ??= sync.app.device.uuid
}

function dispatch(sync: Sync, message: SyncMessage): void {
  const plugin = sync.plugin(message.class)
  const pending = message.class ? plugin?.pendingMessages : sync.pendingMessages
  if (pending) {
    pending.push(message)
    return
  }
  if (sync.isClientProxy()) sendMessageToProxy(sync, message)
  if (sync.isServer && message.fromProxy && isPersistent(message)) phoneHas(sync, message)
  sync.broadcast(message)
}

/**
 * The phone has this message now, so the store must not send it again. Messages before it in the store still have to be
 * sent.
 */
function phoneHas(sync: Sync, { class: handler = '', uid, id = 0 }: SyncMessage): void {
  if (!sync.plugin(handler)?.paused && !sync.sendingStoredMessages.has(handler)) {
    markSent(sync, handler, id)
    return
  }
  if (uid) sync.messagesStoredWhenPaused.add(uid)
  sync.sentAhead.set(handler, Math.max(id, sync.sentAhead.get(handler) ?? 0))
}

function markSent(sync: Sync, handler: string, id = 0): void {
  sync.run(() => setSynchronized(sync, handler, id))
}

/** A phone doesn't store the cloud's messages, so it remembers which it has handled. */
function remember({ takenMessages }: Sync, { uid }: SyncMessage): void {
  if (!uid) return
  takenMessages.add(uid)
  const [oldest] = takenMessages
  if (takenMessages.size > MOST_REMEMBERED) takenMessages.delete(oldest!)
}

async function isKnown(sync: Sync, { class: handler, uid }: SyncMessage): Promise<boolean> {
  if (!sync.isServer) return uid !== undefined && sync.takenMessages.has(uid)
  try {
    return (await loadMessages(sync, handler ?? '', { uid })).length > 0
  } catch {
    // A message may be handled twice, but must not be lost. The store refuses a second copy by its uid.
    return false
  }
}
