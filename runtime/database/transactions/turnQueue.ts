// Lets one at a time go on, first come first served. Those that say so share a turn with their neighbours.

/** Milliseconds after which a waiting caller gives up, because the turn before it may never end. */
const TURN_LIMIT = 30_000

interface Waiting {
  readonly isShared: boolean
  proceed(): void
}

export class TurnQueue {
  private readonly waiting = new Set<Waiting>()
  /** How many have a turn now. */
  private running = 0
  /** They share their turn. */
  private isShared = false
  /** When the last turn ended. */
  private passed = 0

  /** Waits for the caller's turn. The function that comes back ends it. */
  async take(isShared = false): Promise<() => void> {
    const mayJoin = isShared && this.isShared && this.waiting.size === 0
    if (this.running > 0 && !mayJoin) await this.wait(isShared)
    else this.begin(isShared)
    return () => this.end()
  }

  /** `isShared`: the routine may run while others of its kind do. They begin in their order. */
  async run<T>(routine: () => Promise<T>, isShared = false): Promise<T> {
    const end = await this.take(isShared)
    try {
      return await routine()
    } finally {
      end()
    }
  }

  private begin(isShared: boolean): void {
    this.running++
    this.isShared = isShared
    this.passed = performance.now()
  }

  private wait(isShared: boolean): Promise<void> {
    const came = performance.now()
    return new Promise((resolve, reject) => {
      let limit: ReturnType<typeof setTimeout>
      const proceed = (): void => {
        clearTimeout(limit)
        resolve()
      }
      const waiting = { isShared, proceed }
      const check = (): void => {
        // While turns pass on, a long queue is no deadlock.
        const left = Math.max(came, this.passed) + TURN_LIMIT - performance.now()
        if (left > 0) {
          limit = setTimeout(check, left)
          return
        }
        this.waiting.delete(waiting)
        reject(new Error('Deadlock timeout'))
      }
      check()
      this.waiting.add(waiting)
    })
  }

  private end(): void {
    this.running--
    // The turn goes directly to the next in the queue, so that no newcomer can take it in between.
    for (const next of this.waiting) {
      if (this.running > 0 && !(next.isShared && this.isShared)) return
      this.waiting.delete(next)
      this.begin(next.isShared)
      next.proceed()
    }
  }
}
