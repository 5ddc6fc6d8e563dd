// Lets one at a time go on, first come first served.

/** Longest wait behind one turn: behind one that never ends, nobody should hang for ever. */
const TURN_LIMIT = 30_000

export class TurnQueue {
  private readonly waiting = new Set<() => void>()
  private taken = false
  /** When the turn last passed on. */
  private passed = 0

  /** Waits for the turn; the function that comes back ends it. */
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
        // A long queue that moves is no deadlock.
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
    // The turn passes on without a gap, in which a newcomer could take it.
    if (!next) this.taken = false
    else {
      this.waiting.delete(next)
      next()
    }
  }
}
