// Finds hooks that wait for themselves. Loads of a map run one after the other, and so do saves. A hook that waits for
// another load or save of its own map would wait for ever. Its call can't be recognised, but it can only happen while a
// hook runs: such a wait ends after some time, with an error that names the cause.

import { within } from '../../../common/within'

const LONGEST_WAIT = 30_000
const DEADLOCK = 'Deadlock timeout: a hook has waited for a load or save that waits for the hook'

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
    await (this.count === 0 ? ended : within(LONGEST_WAIT, ended, DEADLOCK))
  }
}
