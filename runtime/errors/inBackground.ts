// Starts work that nobody waits for. All such work of the application side starts here, so that no failure is lost.

import { nextTurn } from '../../common/turns'
import type { ExceptionHandler } from './exceptions'
import { toError } from './exceptions'

/** The session on whose behalf the routine runs. */
export interface RoutineOwner {
  readonly id: string
  readonly application: {
    readonly handleException: ExceptionHandler
    /** Starts the routine outside the caller's transactions, which don't wait for it. */
    startApart?(routine: () => void): void
    readonly observer?: { markForOwnChanges(): void }
  }
}

/**
 * Starts the routine at once and returns. Its failure, marked with the session's id, reaches the handler for
 * uncaught errors on a later turn, never the caller.
 */
export function inBackground(session: RoutineOwner, routine: () => unknown): void {
  const run = async (): Promise<void> => {
    try {
      await routine()
    } catch (thrown) {
      const error = toError(thrown)
      error.sid ??= session.id
      nextTurn(() => session.application.handleException(error))
    } finally {
      // The routine may have changed something after a wait. Whoever observes that must hear of it.
      session.application.observer?.markForOwnChanges()
    }
  }
  const start = (): void => {
    // The one promise that nobody waits for: `run` never rejects.
    // oxlint-disable-next-line typescript/no-floating-promises
    run()
  }
  if (session.application.startApart) session.application.startApart(start)
  else start()
}
