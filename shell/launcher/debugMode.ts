// Whether the launcher is looked into. An iPhone's owner can switch that on in the settings of the phone.

import { errorText } from '../plugins/errors'
import type { Launcher } from './launcher'

/** `read`: gives the phone's setting with this name. */
export async function readDebugMode(
  launcher: Pick<Launcher, 'configuration' | 'debugMode'>,
  read: (key: string) => Promise<unknown>,
): Promise<void> {
  try {
    const chosen = await read('debugMode')
    const isConfigured = launcher.configuration.debugMode
    // The phone writes switches as numbers.
    launcher.debugMode = isConfigured || chosen === true || chosen === 'true' || chosen === '1'
    const source = isConfigured ? 'config' : 'preferences'
    console.warn(launcher.debugMode ? `Debug mode enabled (${source})` : 'Debug mode disabled')
  } catch (error) {
    console.warn(`Cannot get preferences: ${errorText(error)}`)
  }
}
