// The device plugins of the launcher: loads those that its configuration names, and gives them the calls of the apps.

import { NO_OPERATION, NO_PLUGIN } from '../../common/device/refusals'
import type { ClientCommand } from '../../common/protocol'
import { within } from '../../common/within'
import { LauncherApp } from '../apps/app'
import type { Launcher } from '../launcher/launcher'
import type { Adapter, Parameters } from './adapter'
import { ADAPTERS } from './adapters'
import { DeviceCall } from './deviceCall'
import { errorText } from './errors'

/** Milliseconds. The first app doesn't wait longer for a plugin that gets ready. */
const PATIENCE = 5000
/**
 * Cut off by its length: `device-sqlite` becomes `sqlite`.
 */
const PREFIX = 'device-'

export class Plugins {
  /**
   * By the names of the configuration, which begin with a capital letter, unlike those in the
   * apps' calls.
   */
  private readonly adapters = new Map<string, Adapter>()

  constructor(private readonly launcher: Launcher) {}

  has(name: string): boolean {
    return this.adapters.has(name)
  }

  /**
   * All are prepared at the same time. One that fails is logged in `loadOne` and doesn't hold up
   * the others.
   */
  async load(): Promise<void> {
    const names = Object.keys(this.launcher.configuration.plugins)
    await Promise.all(names.map((name) => this.loadOne(name)))
  }

  /** `call.obj`: "device-" and the plugin's name. */
  async run(app: LauncherApp, message: ClientCommand): Promise<void> {
    const plugin = message.obj!.slice(PREFIX.length)
    const call = new DeviceCall(app, plugin, message)
    try {
      const result = await this.operation(plugin, call.method)(call.parameters, call)
      // A result is sent when the app waits for one or when there is something to tell. An
      // operation that has already answered by itself gets no second answer.
      const isExpected = call.cbId !== undefined || result !== undefined
      if (isExpected && !call.isAnswered) call.answer({ result })
    } catch (error) {
      // Errors are answered even if the call has no `cbId`.
      call.answer({ error: errorText(error) })
    }
  }

  /** A call of the launcher itself. */
  async ask(plugin: string, method: string, parameters: Parameters = {}): Promise<unknown> {
    // Operations expect an app, so the launcher poses as one. Errors go to the caller here instead
    // of becoming an answer.
    const own = new LauncherApp(this.launcher, { name: 'launcher' })
    const call = new DeviceCall(own, plugin, { id: method, cnt: parameters })
    return this.operation(plugin, method)(parameters, call)
  }

  startApp(app: LauncherApp): void {
    for (const adapter of this.adapters.values()) adapter.startApp?.(app)
  }

  stopApp(app: LauncherApp): void {
    for (const adapter of this.adapters.values()) adapter.stopApp?.(app)
  }

  private async loadOne(name: string): Promise<void> {
    const load = ADAPTERS.get(name)
    if (!load) return
    try {
      const adapter = (await load())(this.launcher)
      // Registered before `init`, because an `init` may call its own plugin: that of the
      // preferences asks for a stored value through `ask`. It also stays registered when `init`
      // fails.
      this.adapters.set(name, adapter)
      await within(PATIENCE, Promise.resolve(adapter.init?.()))
    } catch (error) {
      console.error(`The plugin ${name} could not be prepared:`, error)
    }
  }

  private operation(plugin: string, method: string): Adapter['operations'][string] {
    // `statusBar` is looked up as `StatusBar`.
    const adapter = this.adapters.get(plugin.charAt(0).toUpperCase() + plugin.slice(1))
    if (!adapter) throw new Error(NO_PLUGIN)
    // Own properties only, so that inherited names such as `constructor` aren't taken for
    // operations.
    const operation = Object.hasOwn(adapter.operations, method) ? adapter.operations[method] : undefined
    if (!operation) throw new Error(NO_OPERATION)
    return operation
  }
}
