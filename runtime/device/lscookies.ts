// The cookies that the native shell, or its emulator in a browser, keeps for the app in local storage.

import type { CookieMap } from '../../common/protocol'
import { isRecord } from '../../common/values'
import { DevicePlugin } from './plugin'

export class LSCookies extends DevicePlugin {
  /** Adds the shell's cookies to those of the session, and gives them all. */
  async getCookies(): Promise<CookieMap> {
    const stored = await this.callDevice('getCookies', {})
    return Object.assign(this.device.session.cookies, isRecord(stored) ? stored : {})
  }
}
