// A device call that a plugin of the shell emulator handles.

import type { ClientCommand } from '../../../../common/protocol'
import { asRecord } from '../../../../common/values'
import type { ShellMessage } from '../shell'

export interface ResultOptions {
  /** The answer is a command that the renderer itself runs. */
  client?: boolean
  /** The answer's name, where it isn't the usual one of the method. */
  id?: string
  /** The answer's content, where it isn't the result. */
  cnt?: unknown
}

export class PluginRequest {
  readonly method: string
  readonly params: Readonly<Record<string, unknown>>
  readonly cbId: string | undefined

  constructor(
    call: ClientCommand,
    readonly plugin: string,
    private readonly send: (message: ShellMessage) => void,
  ) {
    this.method = call.id
    this.params = asRecord(call.cnt)
    this.cbId = call.cbId
  }

  setResult(result?: unknown, { client, id = `${this.method}CB`, cnt }: ResultOptions = {}): void {
    const message: ShellMessage =
      cnt === undefined ? { obj: this.target, id, content: this.content({ result }) } : { id, cnt }
    if (client) message.client = true
    this.send(message)
  }

  setError(error: unknown): void {
    this.send({ obj: this.target, id: `${this.method}CB`, content: this.content({ error }) })
  }

  /** Sends an event of the plugin, "onPosition". */
  event(name: string, content: unknown): void {
    this.send({ obj: this.target, id: `on${name}`, content })
  }

  get target(): string {
    return `device-${this.plugin}`
  }

  private content(outcome: Record<string, unknown>): Record<string, unknown> {
    return this.cbId === undefined ? outcome : { ...outcome, cbId: this.cbId }
  }
}
