// Commands that get answers. The phone sends them (`phone/askedCommands.ts`), and its session on the cloud does them
// (`cloud/commandWork.ts`).

import { AskedCommands } from './phone/askedCommands'
import type { AskOptions } from './phone/askedCommands'
import { SyncPlugin } from './syncPlugin'
import type { SerializeOptions } from './taggedValues'
import type { ConnectOutcome, SyncMessage } from './types'

/** `id`: the name of the command. The other fields are its arguments. */
export interface Command {
  id: string
  [argument: string]: unknown
}

export interface CommandResult {
  result?: unknown
  options?: SerializeOptions
  /** The result in the form in which it is sent, if the handler has made that itself. */
  sent?: unknown
}

/**
 * Does a command. When it finds more documents than `most` it throws a `MassesError`. The command is then done again,
 * where there is room for so many.
 */
export type CommandHandler = (
  command: Command,
  most: number,
) => Promise<CommandResult | void> | CommandResult | void

export class SyncCmd extends SyncPlugin {
  /** Milliseconds after which a command without an answer fails. 0 or less: no limit. */
  commandTimeout = 30_000
  /** Does the commands that the phone sends. */
  onCommand?: CommandHandler
  readonly asked = new AskedCommands(this)

  sendCommand(command: Command, options?: AskOptions): Promise<unknown> {
    return this.asked.send(command, options)
  }

  override onProxyMessage(message: SyncMessage): void {
    if (message.type === 'res') this.asked.answered(message)
    else if (message.type === 'cmd') this.sync.end.doCommand?.(this, message)
  }

  override async fireOnConnect(outcome: ConnectOutcome): Promise<void> {
    if (!outcome.success) this.asked.connectionClosed()
    await super.fireOnConnect(outcome)
  }

  override async fireOnDisconnect(): Promise<void> {
    this.asked.connectionClosed()
    await super.fireOnDisconnect()
  }
}
