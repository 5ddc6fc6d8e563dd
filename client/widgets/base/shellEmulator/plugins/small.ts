// Small things that a browser can do for a phone: keep values and passwords, and shake.

import { plainText } from '../../../../../common/texts'
import { siteStorage } from '../../../../browser/storage'
import type { PluginRequest } from '../pluginRequest'

export class Preferences {
  show(): void {}

  fetch(request: PluginRequest): void {
    request.setResult(siteStorage()?.getItem(plainText(request.params.key)) ?? null)
  }

  store({ params }: PluginRequest): void {
    siteStorage()?.setItem(plainText(params.key), plainText(params.value))
  }

  isIgnoringBatteryOptimizations(request: PluginRequest): void {
    request.setResult()
  }

  isIgnoringDataSaver(request: PluginRequest): void {
    request.setResult()
  }

  ignoreBatteryOptimizations(request: PluginRequest): void {
    request.setResult()
  }

  displayOptimizationsMenu(request: PluginRequest): void {
    request.setResult()
  }

  displayDataSaverMenu(request: PluginRequest): void {
    request.setResult()
  }
}

/** The passwords are gone with the page: nothing in a browser would guard them. */
export class TouchId {
  private readonly keys = new Map<unknown, unknown>()

  isAvailable(request: PluginRequest): void {
    request.setResult(true)
  }

  save(request: PluginRequest): void {
    this.keys.set(request.params.key, request.params.password)
    request.setResult()
  }

  verify(request: PluginRequest): void {
    request.setResult(this.keys.get(request.params.key))
  }

  has(request: PluginRequest): void {
    request.setResult(Boolean(this.keys.get(request.params.key)))
  }

  delete(request: PluginRequest): void {
    const isKept = Boolean(this.keys.get(request.params.key))
    this.keys.delete(request.params.key)
    request.setResult(isKept)
  }
}

export class Vibration {
  vibrate({ params }: PluginRequest): void {
    // Some browsers can't, whatever the type library says.
    const { vibrate } = navigator as Partial<Navigator>
    vibrate?.call(navigator, [Number(params.time)])
  }
}
