// The cookies that the native shell, or its emulator in a browser, keeps for the app in local storage.

import type { CookieMap } from '../../common/protocol'
import { isRecord } from '../../common/values'
import type { Device } from './device'
import { DevicePlugin } from './plugin'
import { LS_COOKIES } from './pluginTable'

export class LSCookies extends DevicePlugin {
  constructor(device: Device) {
    super(device, 'lscookies', LS_COOKIES)
  }

  setCookie(name: string, value: unknown, exdays: number): void {
    this.send('setCookie', { name, value, exdays })
  }

  /** Takes the shell's cookies over into the session's and gives them all. */
  async getCookies(): Promise<CookieMap> {
    const stored = await this.call('getCookies', {})
    return Object.assign(this.device.session.cookies, isRecord(stored) ? stored : {})
  }
}
