// Repeats work that fails because the database is just starting again.

import { setTimeout as delay } from 'node:timers/promises'

/** Milliseconds in which a database starts again, also on a busy machine. */
const PATIENCE = 20_000
const PAUSE = 300

/** For what must not wait for the next sweep: notes of what has left the cloud, which would leave again without them. */
export async function patiently<T>(work: () => Promise<T>): Promise<T> {
  const latest = performance.now() + PATIENCE
  for (;;) {
    try {
      return await work()
    } catch (error) {
      if (performance.now() > latest) throw error
      await delay(PAUSE)
    }
  }
}
