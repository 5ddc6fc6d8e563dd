// Keeps each app's cookies in the launcher's local storage, and gives an app what it needs for its start.

import { Capacitor } from '@capacitor/core'
import { Device } from '@capacitor/device'
import type { AdapterOf } from './adapter'
import { readCookies, writeCookie } from '../apps/cookies'
import type { Launcher } from '../launcher/launcher'

export function lscookies({ apps, configuration }: Launcher): AdapterOf<'lscookies'> {
  return {
    operations: {
      setCookie({ name, value, exdays }, { app }) {
        writeCookie(app.name, String(name), value, Number(exdays), apps.names())
      },

      /** With a `mode`, the answer is a renderer's command of that name. */
      async getCookies({ mode }, call) {
        const cookies = readCookies(call.app.name, apps.names())
        if (typeof mode !== 'string') return cookies
        const { identifier } = await Device.getId()
        const device = { uuid: identifier, ...(Capacitor.getPlatform() === 'ios' && { webview: 'WK' }) }
        const { launcherID, launcherName } = configuration
        // Without an id of its own, the parameters tell the app whose it is.
        const info = { launcherName, ...(launcherID && { launcherID }) }
        call.reply({ client: true, id: mode, cnt: { ...cookies, $device: device, $info: info } })
        return undefined
      },
    },
  }
}
