// Repeats work that fails because the database is just starting again.

import { setTimeout as delay } from 'node:timers/promises'
import type { Session } from '../../../runtime'
import { dbVyk } from '../../tables/dbVyk'

/** Milliseconds in which a database starts again, also on a busy machine. */
const PATIENCE = 20_000
const PAUSE = 300

/**
 * For what must not wait for the next sweep: notes of what has left the cloud, which would leave again without them. Once the
 * database answers, the work has one more try. What fails then would fail each time.
 */
export async function patiently<T>(session: Session, work: () => Promise<T>): Promise<T> {
  const latest = performance.now() + PATIENCE
  for (let isBack = false; ;) {
    try {
      return await work()
    } catch (error) {
      if (isBack || performance.now() > latest) throw error
    }
    // Other connections may be lost with this one, and the process hears of each a little later.
    await delay(PAUSE)
    isBack = await answers(session)
  }
}

async function answers(session: Session): Promise<boolean> {
  try {
    await dbVyk(session).executeSQL('select 1', true)
    return true
  } catch {
    return false
  }
}
