// Questions that outlast a gap in the network. Supper is ordered on the train, too.

import type { TranslatableText } from '../../../common/texts'
import type { Session } from '../../../runtime'
import { untilDone } from '../../session/untilDone'
import { whileLoading } from './waits'
import type { WaitOptions } from './waits'

/** Milliseconds after which a customer who taps sees that the cloud is being asked. */
export const PATIENCE = 300
const TRIES = 6
const PAUSE = 3000
/** Milliseconds between two looks whether there is a connection again. */
const GLANCE = 250
/** Milliseconds after which no further try begins. Each may take half a minute when the cloud is silent. */
const LAST_TRY = 45_000

/** For what the user's next step needs. It comes as soon as the network is back, unless he has gone back meanwhile. */
export function whileAsking<T>(
  session: Session,
  text: TranslatableText,
  ask: () => Promise<T>,
  options?: WaitOptions,
): Promise<T> {
  return whileLoading(session, text, () => untilDone(session, ask), options)
}

/**
 * Repeats the question until the cloud answers, and asks as soon as the network is back. Nothing when that takes too long.
 */
export async function untilAnswered<T>(session: Session, ask: () => Promise<T>): Promise<T | undefined> {
  const latest = Date.now() + LAST_TRY
  for (let tries = 0; tries < TRIES && Date.now() < latest; tries++) {
    // Without a connection nothing can be asked. So nobody need wait any longer once there is one.
    if (isCutOff(session)) await untilConnected(session)
    else if (tries > 0) await session.sleep(PAUSE)
    try {
      return await ask()
    } catch (error) {
      session.dttobj.addWarning('', `There is no answer yet: ${String(error)}`)
    }
  }
  return undefined
}

async function untilConnected(session: Session): Promise<void> {
  for (let waited = 0; isCutOff(session) && waited < LAST_TRY; waited += GLANCE) await session.sleep(GLANCE)
}

function isCutOff({ sync }: Session): boolean {
  if (!sync?.isClientProxy()) return false
  return sync.isOffline() || sync.connectionStatus !== 'connected'
}
