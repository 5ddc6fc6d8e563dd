// Handles device calls with the browser's own functions when there is no native shell around the page.

import { NO_OPERATION, NO_PLUGIN } from '../../../../common/device/refusals'
import type { ClientCommand } from '../../../../common/protocol'
import type { Client } from '../../../client'
import type { Shell, ShellMessage } from '../shell'
import { PluginRequest } from './pluginRequest'
import { Keyboard } from './plugins/keyboard'
import { Lscookies } from './plugins/lscookies'

export type PluginClass = new (emulator: ShellEmulator) => object

/** What each page needs at its start. */
const FIRST_PLUGINS = new Map<string, PluginClass>([
  ['keyboard', Keyboard],
  ['lscookies', Lscookies],
])

/** A loss of focus within so many milliseconds isn't reported as a pause. */
const PAUSE_DELAY = 500

export class ShellEmulator implements Shell {
  private readonly plugins = new Map<string, object>()
  /** All calls of a plugin wait for the same load, so that none overtakes another. */
  private readonly loads = new Map<string, Promise<PluginClass | undefined>>()
  private pauseTimer: ReturnType<typeof setTimeout> | undefined
  private paused = false

  constructor(
    readonly client: Client,
    private readonly sendMessage: (message: ShellMessage) => void,
  ) {
    this.watchFocus()
    document.addEventListener('visibilitychange', () =>
      this.sendMessage({ id: 'onVisibilityChange', content: { isHidden: document.hidden } }),
    )
  }

  /** In a shared session only the owner's renderer uses sensors and camera. */
  get isNotSlave(): boolean {
    return this.client.clientType !== 'guest'
  }

  /** Handles a device call. Notices without a plugin's name are only for native shells. */
  post(call: ClientCommand): void {
    if (!call.obj) return
    const plugin = call.obj.slice('device-'.length)
    const request = new PluginRequest(call, plugin, this.sendMessage)
    this.serve(request).catch((error: unknown) => request.setError(errorText(error)))
  }

  private async serve(request: PluginRequest): Promise<void> {
    const PluginClass = FIRST_PLUGINS.get(request.plugin) ?? (await this.load(request.plugin))
    if (!PluginClass) {
      request.setError(NO_PLUGIN)
      return
    }
    const plugin = this.plugins.get(request.plugin) ?? new PluginClass(this)
    this.plugins.set(request.plugin, plugin)
    const operation = operationOf(plugin, request.method)
    if (operation) await operation.call(plugin, request)
    else request.setError(NO_OPERATION)
  }

  private load(name: string): Promise<PluginClass | undefined> {
    const load = this.loads.get(name) ?? loadPlugin(name)
    this.loads.set(name, load)
    load.catch(() => this.loads.delete(name))
    return load
  }

  private watchFocus(): void {
    const targets = new Set<EventTarget>([document, window])
    try {
      const { top } = window
      // A window of another origin doesn't give its document.
      if (top?.document) targets.add(top)
    } catch {
      console.warn('pause/resume events not available')
    }
    for (const target of targets) {
      target.addEventListener('blur', () => this.onBlur())
      target.addEventListener('focus', () => this.onFocus())
    }
  }

  private onBlur(): void {
    this.pauseTimer ??= setTimeout(() => {
      this.pauseTimer = undefined
      this.paused = true
      this.sendMessage({ id: 'onPause', content: {} })
    }, PAUSE_DELAY)
  }

  private onFocus(): void {
    clearTimeout(this.pauseTimer)
    this.pauseTimer = undefined
    if (!this.paused) return
    this.paused = false
    this.sendMessage({ id: 'onResume', content: {} })
  }
}

async function loadPlugin(name: string): Promise<PluginClass | undefined> {
  try {
    return await (await import('./laterPlugins')).LATER_PLUGINS.get(name)?.()
  } catch (error) {
    throw new Error(`Error occurred loading plugins: ${String(error)}`, { cause: error })
  }
}

type Operation = (request: PluginRequest) => unknown

/** Only methods of the plugin's own class can be called. */
function operationOf(plugin: object, name: string): Operation | undefined {
  const methods = Object.getPrototypeOf(plugin) as object
  if (name === 'constructor' || !Object.hasOwn(methods, name)) return undefined
  return Reflect.get(methods, name) as Operation
}

function errorText(error: unknown): string {
  return error instanceof Error ? error.message : String(error)
}
