// Keeps an app's values as long as the browser keeps the site's.

import { plainText } from '../../../../../common/texts'
import { siteStorage } from '../../../../browser/storage'
import type { PluginRequest } from '../pluginRequest'

/**
 * Reads and writes texts in the site's storage. Where there is none, `store` does nothing and
 * `fetch` answers null, as it does for an unknown key. Requests about battery and data saving are
 * answered at once, without a value.
 */
export class Preferences {
  show(): void {}

  fetch(request: PluginRequest): void {
    request.setResult(siteStorage()?.getItem(plainText(request.params.key)) ?? null)
  }

  store({ params }: PluginRequest): void {
    // The key gets no prefix, so it shares its names with whatever else uses this storage.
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
