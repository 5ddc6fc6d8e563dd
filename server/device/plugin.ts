// The session's side of one device plugin: its operations become calls to the device, the device's answers settle
// them, and its events reach the handlers that the app sets ("onPosition").

import type { ClientEvent } from '../../common/protocol'
import { isRecord } from '../../common/values'
import type { Device } from './device'
import type { PLUGINS, PluginOperations } from './pluginTable'
import { ReportedFields } from './reportedFields'

export type PluginName = keyof typeof PLUGINS

type Arguments<Names extends readonly string[]> = { -readonly [K in keyof Names]?: unknown }

/** The operations of a plugin as its row of the table says. What the device answers is unknown until it is read. */
export type Operations<T extends PluginOperations> = {
  readonly [K in keyof T['answered']]: (...args: Arguments<T['answered'][K]>) => Promise<unknown>
} & {
  readonly [K in keyof T['sent']]: (...args: Arguments<T['sent'][K]>) => void
}

export type Plugin<Name extends PluginName> = DevicePlugin & Operations<(typeof PLUGINS)[Name]>

export type Plugins = { readonly [Name in PluginName]: Plugin<Name> }

export type PluginEventHandler = (content: unknown) => unknown

export class DevicePlugin {
  /** Handlers of the device's events, set by the app. */
  [handler: `on${Capitalize<string>}`]: PluginEventHandler | undefined

  readonly id: string
  /** Callback id of the latest call that waits: the one that an answer without an id belongs to. */
  private latestCall: string | null = null
  private readonly reported: ReportedFields

  constructor(
    protected readonly device: Device,
    name: string,
    private readonly operations: PluginOperations,
  ) {
    this.id = `device-${name}`
    for (const [method, parameters] of Object.entries(operations.sent))
      this.define(method, (...args) => this.send(method, named(parameters, args)))
    for (const [method, parameters] of Object.entries(operations.answered))
      this.define(method, (...args) => this.call(method, named(parameters, args)))
    this.reported = new ReportedFields(this)
  }

  /** Settles the call that an answer belongs to, or gives an event to the app's handler, whose result comes back. */
  handleEvent({ id, content }: ClientEvent): unknown {
    if (id.startsWith('on')) {
      const handler = Object.hasOwn(this, id) && (Reflect.get(this, id) as unknown)
      return typeof handler === 'function' ? (handler as PluginEventHandler).call(this, content) : undefined
    }
    const isAnswer = id.endsWith('CB') && Object.hasOwn(this.operations.answered, id.slice(0, -2))
    if (!isAnswer) return
    const answer = isRecord(content) ? content : {}
    const latestCall = this.latestCall
    this.latestCall = null
    this.device.cb(answer.cbId ? answer : { ...answer, cbId: latestCall })
  }

  /** Takes over the fields of a report that names this plugin. */
  takeFields(fields: Readonly<Record<string, unknown>>): void {
    this.device.warnOfRefused(this.id, this.reported.assign(fields))
  }

  protected call(method: string, parameters: unknown): Promise<unknown> {
    const refusal = this.latestCall && this.operations.busy?.[method]
    if (refusal) return Promise.reject(new Error(refusal))
    return new Promise((resolve, reject) => {
      const cbId = this.device.gencb(resolve, reject)
      this.latestCall = cbId
      this.device.session.sendCommands([{ obj: this.id, id: method, cbId, cnt: parameters }])
    })
  }

  protected send(method: string, parameters: unknown): void {
    this.device.session.sendCommands([{ obj: this.id, id: method, cnt: parameters }])
  }

  private define(method: string, operation: (...args: unknown[]) => unknown): void {
    // A class that does more than call the device brings the operation itself.
    if (method in this) return
    Object.defineProperty(this, method, { value: operation, writable: true, configurable: true })
  }
}

/** The arguments as a record; one that the caller leaves out is a field without value. */
function named(parameters: readonly string[], args: readonly unknown[]): Record<string, unknown> {
  return Object.fromEntries(parameters.map((name, i) => [name, args[i]]))
}
