// Keeps a phone's saves apart. On the cloud a transaction belongs to the call chain that opened it. A phone's page
// can't tell call chains apart: whatever it writes while a transaction is open is part of it, and is undone with it.

import { RunningHooks } from '../../dataMaps/loading/runningHooks'
import type { Database } from '../../database/database'
import { TurnQueue } from '../../database/transactions/turnQueue'
import type { Session } from '../../session/session'

export class OpenSaves {
  /** Hooks of the save that is open. */
  readonly hooks = new RunningHooks()
  private readonly turns = new TurnQueue()

  /**
   * Runs a save as a transaction. A save that belongs to an open transaction becomes a part of it that can be undone
   * alone.
   */
  async run(session: Session, store: Database, save: () => Promise<void>): Promise<void> {
    // A save can only belong to the open one when a hook has begun it. While no hook runs, it waits for its turn.
    if (this.hooks.areRunning || !session.runsLocally()) return store.savepoint(save)
    const endTurn = await this.turns.take()
    let isOver = false
    const end = (): void => {
      if (!isOver) endTurn()
      isOver = true
    }
    try {
      await store.savepoint(async () => {
        // Other work after the commit may save, too.
        store.afterCommit(end)
        await save()
      })
    } finally {
      end()
    }
  }
}
