// One device call on its way through a plugin of the shell emulator.

import type { ClientCommand } from '../../../../common/protocol'
import { isRecord } from '../../../../common/values'
import type { ShellMessage } from '../shell'

export interface ResultOptions {
  /** The answer is a command that the renderer itself runs. */
  client?: boolean
  /** Its name, in place of the method's answer name. */
  id?: string
  /** Its argument, in place of the result. */
  cnt?: unknown
}

export class PluginRequest {
  readonly method: string
  readonly params: Readonly<Record<string, unknown>>
  readonly cbId: string | undefined
  /** Content of the events that the plugin sends for this request. */
  result: unknown

  constructor(
    call: ClientCommand,
    readonly plugin: string,
    private readonly answer: (message: ShellMessage) => void,
  ) {
    this.method = call.id
    this.params = isRecord(call.cnt) ? call.cnt : {}
    this.cbId = call.cbId
  }

  setResult(result?: unknown, { client, id = `${this.method}CB`, cnt }: ResultOptions = {}): void {
    const message: ShellMessage =
      cnt === undefined ? { obj: this.target, id, content: this.content({ result }) } : { id, cnt }
    if (client) message.client = true
    this.answer(message)
  }

  setError(error: unknown): void {
    this.answer({ obj: this.target, id: `${this.method}CB`, content: this.content({ error }) })
  }

  get target(): string {
    return `device-${this.plugin}`
  }

  private content(outcome: Record<string, unknown>): Record<string, unknown> {
    return this.cbId === undefined ? outcome : { ...outcome, cbId: this.cbId }
  }
}
