// What the device object asks of the session that owns it.

import type { ClientCommand, ClientEvent, CookieMap } from '../../common/protocol'
import type { Application } from '../application'
import type { FS } from '../fs/fs'
import type { Locale } from '../session/locale'

export interface DeviceSession {
  readonly id: string
  readonly application: Application
  readonly locale: Locale
  readonly fs: FS
  readonly cookies: CookieMap
  readonly theme: Record<string, unknown>
  langCode?: string
  /** Element ids, and "device-…" for the device object and its plugins. */
  readonly eleMap: { set(id: string, member: DeviceMember): unknown; get(id: string): unknown }
  readonly dttobj: { addWarning(id: string, message: string): void }
  sendCommands(commands: ClientCommand[]): void
}

/** A target of device messages: the device object or one of its plugins. */
export interface DeviceMember {
  readonly id: string
  /** Takes an answer or an event of the device; gives what the app's handler gives. */
  handleEvent(event: ClientEvent): unknown
}
