// What a plugin reports to apps again and again. Each app has one watch of a plugin at most.

import type { LauncherApp } from '../apps/app'
import { inBackground } from '../launcher/background'

type Stop = () => Promise<void> | void

export class Watches {
  private readonly running = new Map<LauncherApp, { stop?: Stop }>()

  /** Ends the app's former watch. `begin` gives what ends the new one. */
  async begin(app: LauncherApp, begin: () => Promise<Stop>): Promise<void> {
    this.end(app)
    const watch: { stop?: Stop } = {}
    this.running.set(app, watch)
    watch.stop = await begin()
    // The app may have changed its mind meanwhile.
    if (this.running.get(app) !== watch) await watch.stop()
  }

  end(app: LauncherApp): void {
    const stopping = this.running.get(app)?.stop?.()
    this.running.delete(app)
    if (stopping) inBackground(stopping)
  }
}
