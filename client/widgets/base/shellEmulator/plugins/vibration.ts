// Shakes the phone.

import type { PluginRequest } from '../pluginRequest'

export class Vibration {
  vibrate({ params }: PluginRequest): void {
    // Some browsers can't, whatever the type library says.
    const { vibrate } = navigator as Partial<Navigator>
    vibrate?.call(navigator, [Number(params.time)])
  }
}
