// How far a phone has got with the stored messages of the cloud. After each connection it asks for those that it lacks.

import { isRecord } from '../../../common/values'
import type { Timer } from '../clock'
import { isForSomebody } from '../messages/messages'
import { sendStoredMessages } from '../messages/replay'
import { BOOKKEEPING_ROW, deleteExpiredMessages } from '../messages/storedMessages'
import type { Sync } from '../sync'
import { messageTypes } from '../types'
import type { SyncMessage } from '../types'

/**
 * Milliseconds without a new message after which the cloud tells the phone its position, once for all messages before.
 */
const SYNC_END_DELAY = 200
/** Milliseconds after which it does so in any case. Otherwise a phone that comes back could get everything again. */
const LONGEST_BURST = 1000

export class PhonePosition {
  /** Messages that the phone has received during a replay. The replay leaves them out. */
  private readonly ahead = new Set<string>()
  /** For each plugin, the last message that has reached the phone before the running replay has come to it. */
  private readonly lastAhead = new Map<string, number>()
  /** For each plugin, the timer that will announce the phone's position, and the latest time for it. */
  private readonly timers = new Map<string, { timer: Timer; latest: number }>()

  constructor(private readonly sync: Sync) {}

  /** The phone asks for the messages after the last one that it has. */
  async asked(params: unknown): Promise<void> {
    const { sync } = this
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

  /**
   * The phone has this message now, so the store must not send it again. Messages before it in the store still have to be
   * sent.
   */
  phoneHas({ class: handler = '', uid, id = 0 }: SyncMessage): void {
    const { sync, lastAhead } = this
    if (!sync.plugin(handler)?.paused && !sync.sendingStoredMessages.has(handler)) {
      this.reached(handler, id)
      return
    }
    if (uid) this.ahead.add(uid)
    lastAhead.set(handler, Math.max(id, lastAhead.get(handler) ?? 0))
  }

  /** Whether the phone has sent the message during the replay, or has received it when it was made. */
  isAhead({ uid = '' }: SyncMessage): boolean {
    return this.ahead.delete(uid)
  }

  /** Only now has the phone everything, even if the last messages weren't for it. */
  async replayed(handler: string, lastId: number): Promise<void> {
    const reached = Math.max(lastId, this.lastAhead.get(handler) ?? 0)
    this.lastAhead.delete(handler)
    this.ahead.clear()
    this.reached(handler, reached)
  }

  /** The phone has all messages up to this one. It soon hears of that. */
  reached(handler: string, lastId = 0): void {
    const { sync, timers } = this
    const known = sync.lastMessageSent.get(handler)
    if (!lastId || known === undefined || lastId < known) return
    const { clock } = sync.ports
    sync.lastMessageSent.set(handler, lastId)
    const now = clock.now().getTime()
    const { timer, latest = now + LONGEST_BURST } = timers.get(handler) ?? {}
    clock.stop(timer)
    const announce = (): void => {
      timers.delete(handler)
      sync.sendToProxy(messageTypes.syncEnd, { class: handler, lastId })
    }
    const delay = Math.max(0, Math.min(SYNC_END_DELAY, latest - now))
    timers.set(handler, { timer: clock.start(delay, announce), latest })
  }

  release(): void {
    for (const { timer } of this.timers.values()) this.sync.ports.clock.stop(timer)
  }
}
