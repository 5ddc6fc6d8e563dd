// The plugins that aren't needed at the start, by name. Each is loaded when it is first called.

import type { PluginClass } from './shellEmulator'

/**
 * The keys are the names that follow "device-" in the target of a call, and they are
 * case-sensitive: "touchid" is written differently from its module. A function gives the class,
 * not an instance. Plugins that share a module, as those of sensors do, load it together, and a
 * repeated import gives the same class. If a script can't be loaded, the promise rejects and the
 * caller has to deal with it. Loads may also finish in another order than they began, so the
 * caller must keep the order of calls. The map is read-only for the type checker alone.
 */
export const LATER_PLUGINS: ReadonlyMap<string, () => Promise<PluginClass>> = new Map<
  string,
  () => Promise<PluginClass>
>([
  ['accelerometer', async () => (await import('./plugins/sensors')).Accelerometer],
  ['backgroundLocation', async () => (await import('./plugins/sensors')).BackgroundLocation],
  ['barcodeScanner', async () => (await import('./plugins/barcodeScanner')).BarcodeScanner],
  ['beacon', async () => (await import('./plugins/fixedAnswers')).Beacon],
  ['ble', async () => (await import('./plugins/fixedAnswers')).Ble],
  ['calendar', async () => (await import('./plugins/fixedAnswers')).Calendar],
  ['camera', async () => (await import('./plugins/camera')).Camera],
  ['compass', async () => (await import('./plugins/sensors')).Compass],
  ['contacts', async () => (await import('./plugins/fixedAnswers')).Contacts],
  ['facebook', async () => (await import('./plugins/facebook')).Facebook],
  ['geolocation', async () => (await import('./plugins/geolocation')).Geolocation],
  ['haptic', async () => (await import('./plugins/fixedAnswers')).Haptic],
  ['linkedin', async () => (await import('./plugins/linkedIn')).LinkedIn],
  ['media', async () => (await import('./plugins/media')).Media],
  ['nfc', async () => (await import('./plugins/nfc')).Nfc],
  ['notification', async () => (await import('./plugins/notification')).Notification],
  ['pdf', async () => (await import('./plugins/fixedAnswers')).Pdf],
  ['preferences', async () => (await import('./plugins/preferences')).Preferences],
  ['signInWithApple', async () => (await import('./plugins/signInWithApple')).SignInWithApple],
  ['sms', async () => (await import('./plugins/fixedAnswers')).Sms],
  ['socialSharing', async () => (await import('./plugins/socialSharing')).SocialSharing],
  ['speech', async () => (await import('./plugins/speech')).Speech],
  ['sqlite', async () => (await import('./plugins/fixedAnswers')).Sqlite],
  ['statusBar', async () => (await import('./plugins/fixedAnswers')).StatusBar],
  ['touchid', async () => (await import('./plugins/touchId')).TouchId],
  ['vibration', async () => (await import('./plugins/vibration')).Vibration],
])
