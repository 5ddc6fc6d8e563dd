// How far a phone has got with the stored messages of the cloud.

import { BOOKKEEPING_ROW, updateStoredMessage } from './storedMessages'
import type { Sync } from '../sync'

/**
 * Milliseconds without a new message after which the cloud tells the phone its position, once for all messages before.
 */
const SYNC_END_DELAY = 200
/** Milliseconds after which it does so in any case. Otherwise a phone that comes back could get everything again. */
const LONGEST_BURST = 1000

/** Sets the position: the phone stores it, and the cloud announces it. */
export async function setSynchronized(sync: Sync, handler: string, lastId: number): Promise<void> {
  if (sync.isClientProxy()) {
    await updateStoredMessage(sync, {
      class: handler,
      id: BOOKKEEPING_ROW,
      ts: sync.ports.clock.now(),
      body: lastId,
    })
    await sync.plugin(handler)?.onSynchronized(lastId)
    return
  }
  const known = sync.lastMessageSent.get(handler)
  if (!sync.isServer || !lastId || known === undefined || lastId < known) return
  const { clock } = sync.ports
  sync.lastMessageSent.set(handler, lastId)
  const now = clock.now().getTime()
  const { timer, latest = now + LONGEST_BURST } = sync.synchronizedTimers.get(handler) ?? {}
  clock.stop(timer)
  const announce = (): void => {
    sync.synchronizedTimers.delete(handler)
    sync.sendToProxy('syncEnd', { class: handler, lastId })
  }
  const delay = Math.max(0, Math.min(SYNC_END_DELAY, latest - now))
  sync.synchronizedTimers.set(handler, { timer: clock.start(delay, announce), latest })
}
