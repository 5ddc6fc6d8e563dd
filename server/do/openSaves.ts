// Keeps saves of a phone apart. On the cloud a transaction belongs to the call chain that opened it. A phone's page can't
// tell whose call it runs: there whatever is written while a transaction is open is part of it, and undone with it.

import { RunningHooks } from '../data/runningHooks'
import type { Database } from '../database/database'
import { TurnQueue } from '../database/turnQueue'
import type { Session } from '../session/session'

export class OpenSaves {
  /** Those of the save that is open. */
  readonly hooks = new RunningHooks()
  private readonly turns = new TurnQueue()

  /** Runs a save as a transaction, or as a part of the one that it belongs to, which can be undone alone. */
  run(session: Session, store: Database, save: () => Promise<void>): Promise<void> {
    // Only while a hook runs can another save belong to the open one. At all other times it waits.
    if (this.hooks.areRunning || !session.runsLocally()) return store.savepoint(save)
    return this.turns.run(() => store.savepoint(save))
  }
}
