// Commands that only read. Nobody hears of it when a bad connection takes one of them with it.

import { within } from '../../../common/within'
import type { Command, SyncCmd } from '../syncCmd'
import { LostConnectionError } from './askedCommands'

/** The cloud may have cut the phone off because of this command. */
const ATTEMPTS = 3
const NO_LIMIT = 9_999_999

/** Sends the command again over the next connection, as long as the first one might have been answered. */
export async function readAgain(plugin: SyncCmd, command: Command): Promise<unknown> {
  const { sync, commandTimeout } = plugin
  const { clock } = sync.ports
  const latest = clock.now().getTime() + (commandTimeout > 0 ? commandTimeout : NO_LIMIT)
  for (let attempt = 1; ; attempt++) {
    try {
      return await plugin.sendCommand(command, { onlyReads: true })
    } catch (error) {
      if (!(error instanceof LostConnectionError) || attempt === ATTEMPTS) throw error
      const left = latest - clock.now().getTime()
      if (left <= 0 || !(await within(left, sync.connect(), undefined, clock))) throw error
    }
  }
}
