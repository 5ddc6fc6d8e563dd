// A call of an app to a device plugin, and the way back to that app.

import type { ClientCommand } from '../../common/protocol'
import { isRecord } from '../../common/values'
import type { AppMessage, LauncherApp } from '../apps/app'
import type { Parameters } from './adapter'

export class DeviceCall {
  readonly method: string
  readonly parameters: Parameters
  /** Absent when the app doesn't wait for an answer. */
  readonly cbId: string | undefined
  isAnswered = false

  constructor(
    readonly app: LauncherApp,
    /** As the app spells it. */
    readonly plugin: string,
    { id, cnt, cbId }: ClientCommand,
  ) {
    this.method = id
    // Some calls have a single value, such as the orientation to lock.
    this.parameters = isRecord(cnt) ? cnt : { value: cnt }
    this.cbId = cbId
  }

  get target(): string {
    return `device-${this.plugin}`
  }

  /** Sends an event of the plugin, "onPosition". `target`: an element of the app that gets it instead of the plugin. */
  event(name: string, content: unknown, target = this.target): void {
    this.app.send({ obj: target, id: `on${name}`, content })
  }

  /** Answers with a message of another form than usual. */
  reply(message: AppMessage): void {
    this.isAnswered = true
    this.app.send(message)
  }

  answer(outcome: { result: unknown } | { error: unknown }): void {
    this.reply({ obj: this.target, id: `${this.method}CB`, content: { ...outcome, cbId: this.cbId } })
  }
}
