// How far a phone has got with the stored messages of the cloud. After each connection it asks for those that it lacks.

import type { Timer } from '../../../common/clock'
import { isRecord } from '../../../common/values'
import { isForSomebody } from '../messages/messages'
import { sendMissing, sendStoredMessages } from '../messages/replay'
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
/** Milliseconds after a new message until the store tells whether the phone has everything before it. */
const CHECK_DELAY = 300

export class PhonePosition {
  /**
   * Messages that the phone has, though it may lack others before them: their ids by their uids, for each plugin. Replays
   * leave them out. Only a replay moves the position past them.
   */
  private readonly ahead = new Map<string, Map<string, number>>()
  private readonly checks = new Map<string, Timer>()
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
   * The phone has this message now, so the store must not send it again. Messages before it in the store may still have to
   * be sent: others hold them back until their transactions have ended.
   */
  phoneHas({ class: handler = '', uid, id = 0 }: SyncMessage): void {
    const { sync, ahead } = this
    const wantsStored = sync.lastMessageSent.has(handler) || sync.plugin(handler)?.paused
    if (!wantsStored || !uid) return
    ahead.set(handler, (ahead.get(handler) ?? new Map<string, number>()).set(uid, id))
    this.checkSoon(handler)
  }

  /** Whether the phone has sent the message, or has received it when it was made. */
  isAhead({ class: handler = '', uid = '' }: SyncMessage): boolean {
    return this.ahead.get(handler)?.has(uid) === true
  }

  /** Only now has the phone everything up to this id, even if the last messages weren't for it. */
  replayed(handler: string, lastId: number, hasMissed: boolean): void {
    const ahead = this.ahead.get(handler)
    for (const [uid, id] of ahead ?? []) if (id <= lastId) ahead!.delete(uid)
    this.reached(handler, lastId)
    if (hasMissed || ahead?.size) this.checkSoon(handler)
  }

  private checkSoon(handler: string): void {
    const { sync, checks } = this
    if (checks.has(handler)) return
    const check = async (): Promise<void> => {
      checks.delete(handler)
      if (!sync.isConnected() || !sync.lastMessageSent.has(handler)) return
      // The end of a running replay looks again.
      if (!sync.sendingStoredMessages.has(handler)) await sendMissing(sync, handler)
    }
    checks.set(
      handler,
      sync.ports.clock.start(CHECK_DELAY, () => sync.run(check)),
    )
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
    const { clock } = this.sync.ports
    for (const { timer } of this.timers.values()) clock.stop(timer)
    for (const timer of this.checks.values()) clock.stop(timer)
    this.checks.clear()
    this.ahead.clear()
  }
}
