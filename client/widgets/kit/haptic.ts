// Lets the phone vibrate shortly, as its own buttons do. The native shell does it. The theme can switch it off.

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

/** Without a style it is a short tick, ">m" is a firm one, and "gestureSelection" accompanies a drag. */
function forPlatform(client: Client, { type, style }: Feedback): Feedback {
  const isIos = platformOf(client) === 'ios'
  if (!type) return { type: isIos ? 'selection' : 'acoustic', style }
  if (type === '>m') return { type: isIos ? 'impact' : 'virtualkey', style: 'light' }
  if (type === 'gestureSelection' && style === 'changed' && !isIos) return { type: 'acoustic', style }
  return { type, style }
}
