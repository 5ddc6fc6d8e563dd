// How far a phone has got with the stored messages of the cloud.

import { BOOKKEEPING_ROW, updateStoredMessage } from './storedMessages'
import type { Sync } from './sync'

/** The cloud tells of a burst of messages once, when it is over. */
const SYNC_END_DELAY = 200
/** One that doesn't end is announced all the same, or a phone that comes back would get all of it again. */
const LONGEST_BURST = 1000

/** The phone keeps it, the cloud announces it. */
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
