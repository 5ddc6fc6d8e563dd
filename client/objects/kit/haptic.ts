// A touch of vibration, as the phone itself gives it. The native shell has the means; the theme can do without.

import type { Client } from '../../widget'
import { platformOf } from './platform'

export interface Feedback {
  type?: string
  style?: string
}

export function haptic(client: Client, { type = '', style }: Feedback = {}): void {
  const { theme, device } = client.mainFrame
  if (!theme?.haptic) return
  device.processRequest({ obj: 'device-haptic', id: 'feedback', cnt: forPlatform(client, { type, style }) })
}

/** Nothing stands for a short tick, ">m" for a firm one, "gestureSelection" accompanies a drag. */
function forPlatform(client: Client, { type, style }: Feedback): Feedback {
  const isIos = platformOf(client) === 'ios'
  if (!type) return { type: isIos ? 'selection' : 'acoustic', style }
  if (type === '>m') return { type: isIos ? 'impact' : 'virtualkey', style: 'light' }
  if (type === 'gestureSelection' && style === 'changed' && !isIos) return { type: 'acoustic', style }
  return { type, style }
}
