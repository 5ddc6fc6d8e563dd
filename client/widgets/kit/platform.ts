// The two looks, iOS and Android, and how they differ in behaviour.

import type { Client } from '../../widget'

export type Platform = 'ios' | 'md'

export function platformOf({ mainFrame }: Client): Platform {
  return mainFrame.theme?.ionPlatform === 'ios' ? 'ios' : 'md'
}

/** The type of the device. The preview can show the page as on another one. */
function deviceTypeOf({ mainFrame: { device } }: Client): string {
  return device.viewportParams?.devicetype ?? device.getProp().deviceType
}

/** Large screens have room for a popover where a phone shows a sheet. */
export function isSmartphone(client: Client): boolean {
  return deviceTypeOf(client) === 'smartphone'
}

/** Whether a field opens a panel of ours: 0 never, 1 on phones and tablets, 2 everywhere. */
export function opensPanel(client: Client, when: unknown): boolean {
  return when === 1 ? deviceTypeOf(client) !== 'desktop' : Boolean(when)
}
