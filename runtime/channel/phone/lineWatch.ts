// Finds out whether the phone's socket still leads to the cloud. In a tunnel, or when a router forgets it, a line dies in
// silence, and the socket tells of that after most of a minute. How long an answer takes says nothing: the line may be slow,
// and the cloud busy. So the phone compares it with a new connection.

import type { Timer } from '../../../common/clock'
import type { SyncContent } from '../../../common/hostProtocol'
import type { Sync } from '../sync'
import { messageTypes } from '../types'

/** Milliseconds for which the cloud may say nothing while an answer is due. */
const QUIET = 1500
/** Milliseconds in which the cloud answers a ping over a good line. */
const QUICK = 1000
/** Milliseconds that a silent line still gets when a new one has been answered. What a gap has held up arrives in them. */
const GRACE = 1000
/** Within this time each further line gets twice as long. A thin one may only be busy with something else. */
const MEMORY = 5 * 60_000
/** Milliseconds after which whoever waits should hear that neither this line nor a new one brings anything. */
const LONG_SILENCE = 9000
/** Characters that even a thin line brings in a millisecond. */
const THINNEST = 2

export class LineWatch {
  /** Called at the next sign of life from the cloud. */
  private listeners: (() => void)[] = []
  private silence: Timer | undefined
  private trial: Timer | undefined
  /** Set until the cloud speaks again, so that its user hears of a silence once. */
  private notice: Timer | undefined
  private endTrial = (): void => undefined
  private grace = GRACE
  private lastLoss = 0
  /** Milliseconds for a long message that the cloud is sending. */
  private coming = 0

  /** `giveUp`: closes the socket. */
  constructor(
    private readonly sync: Sync,
    private readonly giveUp: () => void,
  ) {}

  get isAnswerDue(): boolean {
    const { cmd, cmdDO, connectionStatus } = this.sync
    return connectionStatus === 'connecting' || cmd.asked.size + cmdDO.asked.size > 0
  }

  /** An answer is due. */
  expectAnswer(): void {
    if (!this.sync.ports.onAnswer) return
    this.silence ??= this.sync.ports.clock.start(QUIET, () => {
      this.silence = undefined
      if (this.isAnswerDue) this.ask()
    })
  }

  heard({ id, params }: SyncContent): void {
    this.rest()
    if (id === messageTypes.coming) this.coming = Number(params) / THINNEST
    for (const hear of this.listeners.splice(0)) hear()
    if (this.isAnswerDue) this.expectAnswer()
  }

  answersWithin(limit: number): Promise<boolean> {
    return new Promise((resolve) => {
      const { clock } = this.sync.ports
      const timer = clock.start(limit, () => resolve(false))
      this.listeners.push(() => {
        clock.stop(timer)
        resolve(true)
      })
      this.ask()
    })
  }

  /** The socket has ended, or speaks. */
  rest(): void {
    const { clock } = this.sync.ports
    clock.stop(this.silence)
    clock.stop(this.trial)
    clock.stop(this.notice)
    this.silence = this.trial = this.notice = undefined
    this.coming = 0
    this.endTrial()
    this.endTrial = () => undefined
  }

  private ask(): void {
    const { sync } = this
    const { clock, onAnswer } = sync.ports
    if (!sync.connection.isUp) return
    sync.sendToProxy(messageTypes.ping)
    if (!onAnswer) return
    if (this.isAnswerDue)
      this.notice ??= clock.start(LONG_SILENCE + this.coming, () => sync.run(() => sync.onSilence?.()))
    this.trial ??= clock.start(QUICK + this.coming, () => {
      this.endTrial = onAnswer(sync.serverUrl, (wasSilent) => {
        clock.stop(this.notice)
        const now = clock.now().getTime()
        if (now - this.lastLoss > MEMORY) this.grace = GRACE
        // After a long gap the old line would stay silent for about as long again.
        this.trial = clock.start(wasSilent ? this.grace / 2 : this.grace, () => {
          this.lastLoss = now
          this.grace *= 2
          this.giveUp()
        })
      })
    })
  }
}
