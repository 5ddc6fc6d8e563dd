// Questions that outlast a gap in the network: supper is ordered on the train, too. Whoever has asked something of the cloud just
// before his network went needn't ask again when it is back.

import { InterruptedError, UnansweredSave } from '../../runtime'
import type { Session } from '../../runtime'

/** Milliseconds. Whoever has asked then hears that there is no connection. */
const LONGEST = 5 * 60_000
const PAUSE = 500
/** An attempt to connect may take longer in a silent network. */
const ATTEMPT = 3000
const TRIES = 6
/** Milliseconds between two of them while there is a connection. */
const NEXT_TRY = 3000
/** Milliseconds after which no further one begins. Each may take half a minute when the cloud is silent. */
const LAST_TRY = 45_000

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
      const isLost = error instanceof InterruptedError || error instanceof UnansweredSave
      if (!isLost || !(await connectedBy(session, latest))) throw error
    }
  }
}

/** Repeats the question until the cloud answers, whatever goes wrong. Nothing when that takes too long. */
export async function untilAnswered<T>(session: Session, ask: () => Promise<T>): Promise<T | undefined> {
  const latest = Date.now() + LAST_TRY
  for (let tries = 0; tries < TRIES && Date.now() < latest; tries++) {
    if (isCutOff(session)) await connectedBy(session, latest)
    else if (tries > 0) await session.sleep(NEXT_TRY)
    try {
      return await ask()
    } catch (error) {
      session.dttobj.addWarning('', `There is no answer yet: ${String(error)}`)
    }
  }
  return undefined
}

function isCutOff({ sync }: Session): boolean {
  if (!sync?.isClientProxy()) return false
  return sync.isOffline() || sync.connectionStatus !== 'connected'
}

/** Waits for a connection. False when there is none by then. */
async function connectedBy(session: Session, latest: number): Promise<boolean> {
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
