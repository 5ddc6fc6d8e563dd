// Starts the launcher when its page opens.

import { Capacitor } from '@capacitor/core'
import type { LauncherConfiguration } from '../../common/launcher'
import { loadScripts } from '../../common/lostScripts'
import { patientFetch } from '../../common/patientFetch'
import { Launcher } from './launcher'

// Outside a native app a played phone has to be ready before the launcher starts. Its code is
// loaded only then.
if (!Capacitor.isNativePlatform()) {
  const { playPhone } = await loadScripts(() => import('../browser/phone'))
  await playPhone()
}
/**
 * The launcher's constructor already reads the configuration.
 */
const configuration = (await (await patientFetch('configuration.json')).json()) as LauncherConfiguration
await new Launcher(configuration).start()
