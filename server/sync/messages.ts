// Messages that the app and the plugins exchange over the channel.

import { generateUID24 } from '../../common/ids'
import { storeMessage, deleteStoredMessage, loadMessages } from './storedMessages'
import { setSynchronized } from './synchronized'
import type { Sync } from './sync'
import { topicsMatches } from './topics'
import type { SyncMessage } from './types'

/** A message that is to be kept is stored before anybody hears of it. */
export async function sendMessage(sync: Sync, message: SyncMessage): Promise<void> {
  stamp(sync, message)
  if (isPersistent(message)) await storeMessage(sync, message)
  if (message.ack && message.fromProxy) sync.sendToProxy('ack', message.uid)
  dispatch(sync, message)
}

export function sendMessageToProxy(sync: Sync, message: SyncMessage): void {
  const persistent = isPersistent(message)
  if (sync.isClientProxy()) {
    sync.checkConnection()
    if (persistent) message.ack = true
  }
  const { dataStore: _dataStore, fromProxy: _fromProxy, ...sent } = message
  // What is held back or dropped stays stored, and the next replay keeps the books.
  if (!sync.sendToProxy('msg', sent) || !persistent) return
  const handler = message.class ?? ''
  sync.perfLog.diffMessage(handler, 'Sent')
  if (sync.isServer) {
    sync.run(() => setSynchronized(sync, handler, message.id ?? 0))
  } else if (message.uid) {
    sync.lastMessageSent.set(handler, message.id ?? 0)
    sync.messagesToAck.set(message.uid, message)
  }
}

/** A "msg" of the other end. */
export async function messageArrived(sync: Sync, message: SyncMessage, febe: boolean): Promise<void> {
  const handler = message.class ?? ''
  // These are this side's to say, whatever the sender wrote.
  message.febe = febe || undefined
  message.fromProxy = true
  delete message.dataStore
  if (sync.isServer) delete message.id
  if (message.ts) message.ts = new Date(message.ts)
  if (isPersistent(message)) {
    sync.perfLog.diffMessage(handler, 'Received')
    if (sync.isServer && (await isKnown(sync, message))) {
      // Its acknowledgement got lost.
      if (message.ack) sync.sendToProxy('ack', message.uid)
      return
    }
  }
  const plugin = sync.plugin(message.class)
  if (plugin) await plugin.onProxyMessage(message)
  else if (sync.isServer) await sendMessage(sync, message)
  else await sync.onMessage?.(message)
}

export async function acknowledged(sync: Sync, uid: string): Promise<void> {
  const message = sync.messagesToAck.get(uid)
  if (!message) return
  sync.messagesToAck.delete(uid)
  await deleteStoredMessage(sync, message)
  sync.perfLog.diffMessage(message.class ?? '', 'Acknowledged')
}

/** Whether the message concerns this end of the channel: its topics decide, and then the hook. */
export async function filterByTopics(sync: Sync, message: SyncMessage): Promise<boolean> {
  const options = { match: topicsMatches(message.topics, sync.topics) }
  const plugin = sync.plugin(message.class)
  await (plugin
    ? plugin.fireOnMessageFiltering(message, options)
    : sync.onMessageFiltering?.(message, options))
  return options.match
}

export function isPersistent({ ttl }: SyncMessage): boolean {
  return typeof ttl === 'number' && ttl > 0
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
  if (sync.isServer && message.fromProxy && isPersistent(message)) {
    // The phone must not get its own message back from the store.
    if (plugin?.paused) sync.messagesStoredWhenPaused.add(message.uid!)
    else sync.run(() => setSynchronized(sync, message.class ?? '', message.id ?? 0))
  }
  sync.broadcast(message)
}

async function isKnown(sync: Sync, { class: handler, uid }: SyncMessage): Promise<boolean> {
  try {
    return (await loadMessages(sync, handler ?? '', { uid })).length > 0
  } catch {
    // Rather twice than never: storing refuses the second one by its uid.
    return false
  }
}
