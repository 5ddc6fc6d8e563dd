// Keeps what one network begins at a pace at which others notice nothing. Whoever comes faster has to wait.

import { setTimeout as delay } from 'node:timers/promises'
import { blockOf } from '../../common/networks'

/** Milliseconds that a network may be ahead of its pace. */
const AHEAD = 200
/** Networks are forgotten when there are so many. */
const MOST_REMEMBERED = 10_000

export class Pace {
  /** Until when each network has used up its pace. */
  private readonly used = new Map<string, number>()

  /** `longest`: milliseconds that somebody waits at most. */
  constructor(
    private readonly perSecond: number,
    private readonly longest: number,
  ) {}

  /** Resolves with true when so much more may come, and at once with false when that would take too long. */
  async wait(remoteAddress: string, amount: number): Promise<boolean> {
    const network = blockOf(remoteAddress)
    const now = performance.now()
    const until = Math.max(now, this.used.get(network) ?? 0) + (amount / this.perSecond) * 1000
    if (until - now - AHEAD > this.longest) return false
    if (this.used.size > MOST_REMEMBERED) this.used.clear()
    this.used.set(network, until)
    if (until - now > AHEAD) await delay(until - now - AHEAD)
    return true
  }
}
