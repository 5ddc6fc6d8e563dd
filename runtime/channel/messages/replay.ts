// After each connection both ends send the stored messages that the other one lacks. The phone sends those without an
// acknowledgement. The cloud sends those after the last one that the phone knows.

import { turnEnded } from '../../../common/turns'
import { BOOKKEEPING_ROW, getLastSynchronization, loadMessages } from './storedMessages'
import type { Sync } from '../sync'

/** The phone asks the cloud for the messages after the last one that it has. */
export async function requestStoredMessages(sync: Sync, handler: string): Promise<void> {
  const { id: from, ts } = await getLastSynchronization(sync, handler)
  sync.sendToProxy('sync', { from, ts, class: handler })
}

/** False when the connection is down or breaks, or when the same replay is running already. */
export async function sendStoredMessages(sync: Sync, handler: string): Promise<boolean> {
  sync.perfLog.loadingStarted(handler)
  sync.checkConnection()
  if (!sync.isConnected() || sync.sendingStoredMessages.has(handler)) return false
  try {
    const complete = await sendMissing(sync, handler)
    sync.perfLog.loadingEnded(handler)
    return complete
  } catch (error) {
    sync.perfLog.loadingEnded(handler, error)
    throw error
  }
}

/** Sends what the store has after the last message sent. No other replay may be running. */
export async function sendMissing(sync: Sync, handler: string): Promise<boolean> {
  sync.sendingStoredMessages.add(handler)
  try {
    return await sendPages(sync, handler)
  } finally {
    sync.sendingStoredMessages.delete(handler)
  }
}

async function sendPages(sync: Sync, handler: string): Promise<boolean> {
  const { end } = sync
  const { storeFilter } = end
  const plugin = sync.plugin(handler)
  let fromId = (sync.lastMessageSent.get(handler) ?? BOOKKEEPING_ROW) + 1
  if (!sync.lastMessageSent.has(handler)) sync.lastMessageSent.set(handler, BOOKKEEPING_ROW)
  let hasMissed = false
  for (;;) {
    if (plugin) plugin.hasMissed = false
    // Later messages may still get others before them. They reach the phone in the normal way.
    const progress = await end.storeProgress?.(handler)
    const started = sync.ports.clock.now()
    const page = await loadMessages(sync, handler, {
      fromId,
      toId: progress?.settled,
      top: sync.maxMessages,
      ...storeFilter,
    })
    sync.perfLog.diffQuery(handler, started)
    for (const message of page) {
      // Each message has its own turn, so that other traffic can go on during a long replay.
      await turnEnded()
      if (!sync.isConnected()) return false
      await end.replay(handler, message)
    }
    fromId = (page.at(-1)?.id ?? fromId - 1) + 1
    // Messages that a paused plugin has missed are in the store, so it is read again.
    hasMissed ||= plugin?.hasMissed === true
    if (page.length === sync.maxMessages || plugin?.hasMissed) continue
    if (plugin) plugin.paused = false
    sync.sendingStoredMessages.delete(handler)
    if (progress) end.hasReplayed?.(handler, progress.settled, hasMissed || progress.last > progress.settled)
    return true
  }
}
