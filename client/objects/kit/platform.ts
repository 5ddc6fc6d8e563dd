// The two looks, and what differs between them in behaviour.

import type { Client } from '../../widget'

export type Platform = 'ios' | 'md'

export function platformOf({ mainFrame }: Client): Platform {
  return mainFrame.theme?.ionPlatform === 'ios' ? 'ios' : 'md'
}

/** The preview shows the page as if it were on another device. */
export function deviceTypeOf({ mainFrame: { device } }: Client): string {
  return device.viewportParams?.devicetype ?? device.getProp().deviceType
}

/** Large screens have room for a popover where a phone shows a sheet. */
export function isSmartphone(client: Client): boolean {
  return deviceTypeOf(client) === 'smartphone'
}
