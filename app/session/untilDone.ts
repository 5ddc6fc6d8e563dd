// For what a user has asked of the cloud just before his network went. He needn't ask again when it is back.

import { InterruptedError } from '../../runtime'
import type { Session } from '../../runtime'

/** Milliseconds. Whoever has asked then hears that there is no connection. */
export const LONGEST = 5 * 60_000
const PAUSE = 500
/** An attempt to connect may take longer in a silent network. */
const ATTEMPT = 3000

/**
 * Asks again when the connection has broken before the answer. Only for what has no other outcome when the cloud is asked
 * twice.
 */
export async function untilDone<T>(session: Session, ask: () => Promise<T>): Promise<T> {
  const latest = Date.now() + LONGEST
  for (;;) {
    try {
      return await ask()
    } catch (error) {
      if (!(error instanceof InterruptedError) || !(await connectedBy(session, latest))) throw error
    }
  }
}

/** Waits for a connection. False when there is none by then. */
export async function connectedBy(session: Session, latest: number): Promise<boolean> {
  do {
    // The cloud may be there, and unable to tell.
    await session.sleep(PAUSE)
    const { sync } = session
    // A session that runs on the cloud has no connection to lose.
    const connected = sync?.isClientProxy() ? sync.connect() : true
    if (await Promise.race([connected, session.sleep(ATTEMPT).then(() => false)])) return true
  } while (Date.now() < latest)
  return false
}
