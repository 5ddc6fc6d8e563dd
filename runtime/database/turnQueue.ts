// Lets one at a time go on, first come first served.

/** Milliseconds after which a waiting caller gives up, because the turn before it may never end. */
const TURN_LIMIT = 30_000

export class TurnQueue {
  private readonly waiting = new Set<() => void>()
  private taken = false
  /** When the last turn ended. */
  private passed = 0

  /** Waits for the caller's turn. The function that comes back ends it. */
  async take(): Promise<() => void> {
    if (this.taken) await this.wait()
    this.taken = true
    this.passed = performance.now()
    return () => this.end()
  }

  async run<T>(routine: () => Promise<T>): Promise<T> {
    const end = await this.take()
    try {
      return await routine()
    } finally {
      end()
    }
  }

  private wait(): Promise<void> {
    const came = performance.now()
    return new Promise((resolve, reject) => {
      let limit: ReturnType<typeof setTimeout>
      const proceed = (): void => {
        clearTimeout(limit)
        resolve()
      }
      const check = (): void => {
        // While turns pass on, a long queue is no deadlock.
        const left = Math.max(came, this.passed) + TURN_LIMIT - performance.now()
        if (left > 0) {
          limit = setTimeout(check, left)
          return
        }
        this.waiting.delete(proceed)
        reject(new Error('Deadlock timeout'))
      }
      check()
      this.waiting.add(proceed)
    })
  }

  private end(): void {
    const [next] = this.waiting
    // The turn goes directly to the next in the queue, so that no newcomer can take it in between.
    if (!next) this.taken = false
    else {
      this.waiting.delete(next)
      next()
    }
  }
}
