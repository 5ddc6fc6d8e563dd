// The session's side of one device plugin: its operations become calls to the device, the device's answers settle
// them, and its events reach the handlers that the app sets ("onPosition").

import type { ClientCommand, ClientEvent } from '../../common/protocol'
import { plainText } from '../../common/texts'
import { asRecord, isRecord } from '../../common/values'
import type { Device } from './device'
import type { PLUGINS, PluginOperations } from '../../common/devicePlugins'
import { takeReported } from './reportedFields'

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

const OWN_FIELDS: ReadonlySet<string> = new Set(['device', 'latestCall'])

export class DevicePlugin {
  /** Handlers of the device's events, set by the app. */
  [handler: `on${Capitalize<string>}`]: PluginEventHandler | undefined

  // Each plugin's class has these two on its prototype.
  declare readonly id: string
  declare protected readonly operations: PluginOperations

  /** The callback id of the latest waiting call. An answer without an id belongs to it. */
  private latestCall: string | null = null

  constructor(protected readonly device: Device) {}

  /** Gives an answer to the call that waits for it, or an event to its handler, whose result it returns. */
  handleEvent({ id, content }: ClientEvent): unknown {
    if (/^on[A-Z]/.test(id)) {
      const handler = Reflect.get(this, id) as unknown
      return typeof handler === 'function' ? (handler as PluginEventHandler).call(this, content) : undefined
    }
    if (!id.endsWith('CB')) return undefined
    const method = id.slice(0, -2)
    const answer = asRecord(content)
    if (!Object.hasOwn(this.operations.answered, method)) {
      // Nobody waits for it, so nobody else would say that it was refused.
      if (answer.error && Object.hasOwn(this.operations.sent, method))
        this.device.session.dttobj.addWarning(this.id, `${method}: ${errorText(answer.error)}`)
      return undefined
    }
    const latestCall = this.latestCall
    this.latestCall = null
    this.device.cb(answer.cbId ? answer : { ...answer, cbId: latestCall })
    return undefined
  }

  /** Takes over the fields of a report that names this plugin. */
  takeFields(fields: Readonly<Record<string, unknown>>): void {
    this.device.warnOfRefused(this.id, takeReported(this, fields, OWN_FIELDS))
  }

  protected callDevice(method: string, parameters: unknown): Promise<unknown> {
    const refusal = this.latestCall && this.operations.busy?.[method]
    if (refusal) return Promise.reject(new Error(refusal))
    return new Promise((resolve, reject) => {
      const call = { obj: this.id, id: method, cnt: parameters }
      const cbId = this.device.gencb(call, resolve, reject)
      this.latestCall = cbId
      this.deliver({ ...call, cbId })
      if (this.device.session.terminating) this.device.release()
    })
  }

  protected sendToDevice(method: string, parameters: unknown): void {
    this.deliver({ obj: this.id, id: method, cnt: parameters })
  }

  private deliver(call: ClientCommand): void {
    const { session } = this.device
    if (this.operations.personal?.includes(call.id)) session.sendToOwner([call])
    else session.sendCommands([call])
  }

  /**
   * Makes a plugin's class from its row of the table, once for all sessions. Operations that `Base` already has are
   * kept, because they do more than call the device.
   */
  static fromTable(
    name: string,
    operations: PluginOperations,
    Base: typeof DevicePlugin = DevicePlugin,
  ): typeof DevicePlugin {
    class TablePlugin extends Base {}
    const define = (member: string, value: unknown): void => {
      if (!(member in TablePlugin.prototype)) Object.defineProperty(TablePlugin.prototype, member, { value })
    }
    define('id', `device-${name}`)
    define('operations', operations)
    for (const [method, parameters] of Object.entries(operations.answered))
      define(method, function (this: TablePlugin, ...args: unknown[]) {
        return this.callDevice(method, named(parameters, args))
      })
    for (const [method, parameters] of Object.entries(operations.sent))
      define(method, function (this: TablePlugin, ...args: unknown[]) {
        this.sendToDevice(method, named(parameters, args))
      })
    return TablePlugin
  }
}

/** The arguments as a record with the names of the parameters. */
function named(parameters: readonly string[], args: readonly unknown[]): Record<string, unknown> {
  return Object.fromEntries(parameters.map((name, i) => [name, args[i]]))
}

/** What the device says of an error, in whichever form. */
export function errorText(error: unknown): string {
  return isRecord(error) && typeof error.message === 'string' ? error.message : plainText(error)
}
