// Saves of a phone, whose connection may break at any moment. Each save has an id that stays the same when it is
// repeated, so that the cloud stores it only once.

import type { Clock } from '../../../common/clock'
import { generateUID24 } from '../../../common/ids'
import { isNull } from '../../../common/values'
import { within } from '../../../common/within'
import { UnansweredSave } from '../../documents/saving/cloudSaves'
import { toError } from '../../errors/exceptions'
import { LEAVES_OUT_SENT, SentTexts } from '../sentTexts'
import type { Sync } from '../sync'
import { InterruptedError } from './askedCommands'
import type { AskOptions } from './askedCommands'
import type { Command } from '../syncCmd'
import type { SyncDO } from '../syncDO'

/** How often a command is sent when the connection breaks each time. */
const ATTEMPTS = 5
/** No further attempt begins after so many times the limit of a command. Somebody may be waiting for the outcome. */
const LONGEST_LIMITS = 2
/** Milliseconds between two attempts to connect. */
const CONNECT_PAUSE = 500

/**
 * `className`: the class of the documents. `take` reads the cloud's answer, and tells whether the documents are stored.
 */
export async function saveOnce(
  plugin: SyncDO,
  command: Command,
  className: string,
  take: (answer: unknown) => boolean,
  isRepeated = false,
): Promise<boolean> {
  // Who he is may change until the answer comes. The proof says that he is its sender all the same.
  const [key, proof] = [generateUID24(), generateUID24()]
  const texts = new SentTexts(command.doc ?? command.coll)
  const { claim } = plugin.sync
  try {
    const answer = await sendUntilAnswered(plugin, { ...command, key, proof, ...LEAVES_OUT_SENT }, { claim })
    if (!isNull(answer)) return take(texts.putBack(answer))
    // The earlier copy has stored nothing, and its answer with the reason is lost. A new request will tell the reason, unless
    // the cloud always takes longer for it than a phone waits.
    if (isRepeated) throw new Error('The save has failed, and took too long to say why')
    return await saveOnce(plugin, command, className, take, true)
  } catch (error) {
    if (!(error instanceof InterruptedError)) throw error
    throw new UnansweredSave(error.message, async () => {
      const answer = await sendUntilAnswered(plugin, { id: 'saveOutcome', class: className, key, proof })
      return !isNull(answer) && take(texts.putBack(answer))
    })
  }
}

async function sendUntilAnswered(plugin: SyncDO, command: Command, options?: AskOptions): Promise<unknown> {
  const { clock } = plugin.sync.ports
  const latest = clock.now().getTime() + LONGEST_LIMITS * (plugin.commandTimeout || Infinity)
  for (let attempt = 1; ; attempt++) {
    try {
      return await plugin.sendCommand(command, options)
    } catch (error) {
      // An earlier copy may have been done, whatever was wrong with this one.
      if (!(error instanceof InterruptedError))
        throw attempt === 1 ? error : new InterruptedError(toError(error).message)
      if (attempt === ATTEMPTS || clock.now().getTime() > latest) throw error
      if (!(await reconnected(plugin))) throw error
    }
  }
}

/** Waits for the connection, at most as long as a command may take. False when it doesn't come back. */
async function reconnected({ sync, commandTimeout }: SyncDO): Promise<boolean> {
  const { clock } = sync.ports
  const latest = clock.now().getTime() + commandTimeout
  // There is a connection, but the cloud can't tell the outcome yet.
  if (sync.isConnected()) await pause(clock)
  while (!(await connectedWithin(sync, commandTimeout))) {
    if (!sync.enabled || clock.now().getTime() >= latest) return false
    await pause(clock)
  }
  return true
}

function pause(clock: Clock): Promise<void> {
  return new Promise((resolve) => clock.start(CONNECT_PAUSE, resolve))
}

/** In a silent network, an attempt to connect could take longer than anybody wants to wait. */
async function connectedWithin(sync: Sync, time: number): Promise<boolean> {
  if (time <= 0) return sync.connect()
  return (await within(time, sync.connect(), undefined, sync.ports.clock)) ?? false
}
