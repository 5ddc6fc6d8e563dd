// Saves of a phone whose connection may break at any moment. Each has an id that stays the same when it is repeated, by
// which the cloud stores it once.

import { generateUID24 } from '../../common/ids'
import { isNull } from '../../common/values'
import { UnansweredSave } from '../do/cloudSaves'
import { InterruptedError } from './syncCmd'
import type { Command } from './syncCmd'
import type { SyncDO } from './syncDO'

/** How often a command is sent when the connection is lost each time. */
const ATTEMPTS = 5
/** Milliseconds between two looks whether the phone can connect again. */
const CONNECT_PAUSE = 500

/** `className`: of the documents. `take` reads the cloud's answer and tells whether it has stored them. */
export async function saveOnce(
  plugin: SyncDO,
  command: Command,
  className: string,
  take: (answer: unknown) => boolean,
): Promise<boolean> {
  const key = generateUID24()
  try {
    const answer = await sendUntilAnswered(plugin, { ...command, key })
    // A try whose answer got lost has stored nothing. Why not, only a new one can tell.
    return isNull(answer) ? await saveOnce(plugin, command, className, take) : take(answer)
  } catch (error) {
    if (!(error instanceof InterruptedError)) throw error
    throw new UnansweredSave(error.message, async () => {
      const answer = await sendUntilAnswered(plugin, { id: 'saveOutcome', class: className, key })
      return !isNull(answer) && take(answer)
    })
  }
}

async function sendUntilAnswered(plugin: SyncDO, command: Command): Promise<unknown> {
  for (let attempt = 1; ; attempt++) {
    try {
      return await plugin.sendCommand(command)
    } catch (error) {
      if (!(error instanceof InterruptedError) || attempt === ATTEMPTS) throw error
      if (!(await reconnected(plugin))) throw error
    }
  }
}

/** False when that takes longer than a command may. */
async function reconnected({ sync, commandTimeout }: SyncDO): Promise<boolean> {
  const { clock } = sync.ports
  const pause = () => new Promise<void>((resolve) => clock.start(CONNECT_PAUSE, resolve))
  // The connection is there, and the cloud can't tell.
  if (sync.isConnected()) await pause()
  let isTimeUp = false
  const timer = clock.start(commandTimeout, () => (isTimeUp = true))
  try {
    while (!(await sync.connect())) {
      if (!sync.enabled || isTimeUp) return false
      await pause()
    }
    return true
  } finally {
    clock.stop(timer)
  }
}
