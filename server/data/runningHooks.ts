// Hooks that run inside loads and saves. A load waits for the one before it and a save for the save, so a hook that waits
// for another load or save of its own map waits for itself. Nothing tells its call from any other, but only while a hook
// runs can there be such a call: it ends after a while, with an error that names the cause.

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

  /** Waits for what must end before the caller's work may begin. */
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
