// Starts the launcher when its page opens.

import { Capacitor } from '@capacitor/core'
import type { LauncherConfiguration } from '../../common/launcher'
import { Launcher } from './launcher'

if (!Capacitor.isNativePlatform()) {
  const { playPhone } = await import('../browser/phone')
  await playPhone()
}
const configuration = (await (await fetch('configuration.json')).json()) as LauncherConfiguration
await new Launcher(configuration).start()
