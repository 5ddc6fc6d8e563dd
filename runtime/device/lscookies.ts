// The cookies that the native shell, or its emulator in a browser, keeps for the app in local storage.

import type { CookieMap } from '../../common/protocol'
import { asRecord } from '../../common/values'
import { DevicePlugin } from './plugin'

export class LSCookies extends DevicePlugin {
  /** Adds the shell's cookies to those of the session, and gives them all. A shell that refuses adds none. */
  async getCookies(): Promise<CookieMap> {
    const { cookies, dttobj } = this.device.session
    const stored = await this.callDevice('getCookies', {}).catch((error: Error) => {
      // Only answers of the device have a cause.
      if (error.cause === undefined) throw error
      dttobj.addWarning(this.id, `No cookies: ${error.message}`)
    })
    return Object.assign(cookies, asRecord(stored))
  }
}
