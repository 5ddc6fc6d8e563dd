// Lets one at a time go on, first come first served.

/** Longest wait: behind a turn that never ends, nobody should hang for ever. */
const WAIT_LIMIT = 30_000

export class TurnQueue {
  private readonly waiting = new Set<() => void>()
  private taken = false

  /** Waits for the turn; the function that comes back ends it. */
  async take(): Promise<() => void> {
    if (this.taken) await this.wait()
    this.taken = true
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
    return new Promise((resolve, reject) => {
      const proceed = (): void => {
        clearTimeout(limit)
        resolve()
      }
      const limit = setTimeout(() => {
        this.waiting.delete(proceed)
        reject(new Error('Deadlock timeout'))
      }, WAIT_LIMIT)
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
