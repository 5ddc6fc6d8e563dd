// Finds hooks that wait for themselves. Loads of a map run one after the other, and so do saves. A hook that waits for
// another load or save of its own map would wait for ever. Its call can't be recognised, but it can only happen while a
// hook runs: such a wait ends after some time, with an error that names the cause.

const LONGEST_WAIT = 30_000

export class RunningHooks {
  private count = 0

  get areRunning(): boolean {
    return this.count > 0
  }

  async run<T>(hook: () => T): Promise<Awaited<T>> {
    this.count++
    try {
      return await hook()
    } finally {
      this.count--
    }
  }

  /** Waits for work that must end before the caller's can begin. */
  async wait(ended: Promise<unknown>): Promise<void> {
    if (this.count === 0) {
      await ended
      return
    }
    let limit: ReturnType<typeof setTimeout> | undefined
    const timeUp = new Promise<never>((_resolve, reject) => {
      const error = new Error(
        'Deadlock timeout: a hook has waited for a load or save that waits for the hook',
      )
      limit = setTimeout(() => reject(error), LONGEST_WAIT)
    })
    try {
      await Promise.race([ended, timeUp])
    } finally {
      clearTimeout(limit)
    }
  }
}
