// The two looks, and what differs between them in behaviour.

import type { Client } from '../../widget'

export type Platform = 'ios' | 'md'

export function platformOf({ mainFrame }: Client): Platform {
  return mainFrame.theme?.ionPlatform === 'ios' ? 'ios' : 'md'
}

/** Large screens have room for a popover where a phone shows a sheet. */
export function isSmartphone({ mainFrame }: Client): boolean {
  return mainFrame.device.getProp().deviceType === 'smartphone'
}
