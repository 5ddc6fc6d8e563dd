// Messages that the app and the plugins exchange over the channel.

import { generateUID24 } from '../../../common/ids'
import { isNull, isRecord } from '../../../common/values'
import { mustFit } from '../phone/messageLength'
import { storeMessage, deleteStoredMessage } from './storedMessages'
import type { Sync } from '../sync'
import { topicsMatches } from './topics'
import type { SyncMessage } from '../types'

/**
 * Sends a message. One that is to be kept is stored before anybody gets it. When it becomes part of a transaction, nobody
 * gets it before that is stored.
 */
export async function sendMessage(sync: Sync, message: SyncMessage): Promise<void> {
  stamp(sync, message)
  const { dataStore } = message
  if (isPersistent(message)) {
    mustFit(sync.ports, contentOf(message))
    await storeMessage(sync, message)
  }
  const send = (): void => {
    if (message.ack && message.fromProxy) sync.sendToProxy('ack', message.uid)
    dispatch(sync, message)
  }
  if (dataStore?.isInTransaction()) dataStore.onTransactionEnd((isStored) => isStored && send())
  else send()
}

/** The message as it travels. */
export function contentOf({
  dataStore: _dataStore,
  fromProxy: _fromProxy,
  ...sent
}: SyncMessage): SyncMessage {
  return sent
}

/** Handles a message from the other end. */
export async function messageArrived(sync: Sync, message: SyncMessage, febe: boolean): Promise<void> {
  const { end } = sync
  if (!isRecord(message) || !end.accepts(message)) return
  const handler = message.class ?? ''
  // Only this side may set these fields, whatever the sender has written.
  message.febe = febe || undefined
  message.fromProxy = true
  delete message.dataStore
  if (message.ts) message.ts = new Date(message.ts)
  if (!isPersistent(message)) {
    await takeIn(sync, message)
    return
  }
  sync.perfLog.diffMessage(handler, 'Received')
  await sync.arrivals.run(async () => {
    if (await end.knows(message)) {
      // The message is known already, so its acknowledgement has got lost.
      if (message.ack) sync.sendToProxy('ack', message.uid)
      return
    }
    try {
      await takeIn(sync, message)
      end.hasTaken?.(message)
    } catch (error) {
      sync.failedMessages.add(handler)
      throw error
    }
  })
}

export async function acknowledged(sync: Sync, uid: string): Promise<void> {
  const message = sync.connection.messagesToAck.get(uid)
  if (!message) return
  sync.connection.messagesToAck.delete(uid)
  await deleteStoredMessage(sync, message)
  sync.perfLog.diffMessage(message.class ?? '', 'Acknowledged')
}

/**
 * Whether the message concerns this end of the channel. Its topics and the hook decide, and for a phone also what it
 * may hear.
 */
export async function filterByTopics(sync: Sync, message: SyncMessage): Promise<boolean> {
  return (await isWanted(sync, message)) && (await sync.end.mayHear(message))
}

/** Whether this end of the channel has asked for the topics of the message. The hook may decide otherwise. */
export async function isWanted(sync: Sync, message: SyncMessage): Promise<boolean> {
  const options = { match: topicsMatches(message.topics, sync.topics) }
  const plugin = sync.plugin(message.class)
  await (plugin
    ? plugin.fireOnMessageFiltering(message, options)
    : sync.onMessageFiltering?.(message, options))
  return options.match
}

/**
 * Whether a phone names an existing plugin, or none. Each plugin has a table of messages, and a phone must not cause
 * others.
 */
export function isForSomebody(sync: Sync, handler: unknown): boolean {
  if (isNull(handler) || handler === '') return true
  return typeof handler === 'string' && sync.plugin(handler) !== undefined
}

export function isPersistent({ ttl }: SyncMessage): boolean {
  return typeof ttl === 'number' && ttl > 0
}

async function takeIn(sync: Sync, message: SyncMessage): Promise<void> {
  const plugin = sync.plugin(message.class)
  if (plugin) await plugin.onProxyMessage(message)
  else await sync.end.take(message)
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
  sync.end.passOn(message)
  sync.broadcast(message)
}
