// All adapters, by the names that a launcher's configuration gives to its plugins. An adapter is loaded when it is configured.

import type { MakeAdapter } from './adapter'

/**
 * Each value is a function around a dynamic import, so building this map loads no adapter. Calling
 * one loads the module and resolves to the function that makes the adapter, which the caller still
 * has to call with the launcher. For example, `ADAPTERS.get('Sms')` gives a function that imports
 * `./passedOn` and resolves to its `sms`. Several names share that module, which is evaluated only
 * once. Names must match exactly, capitals included, and an unknown one gives undefined. The paths
 * are written out in full because bundlers find the modules to split off by such literals.
 */
export const ADAPTERS: ReadonlyMap<string, () => Promise<MakeAdapter>> = new Map<
  string,
  () => Promise<MakeAdapter>
>([
  ['Accelerometer', async () => (await import('./accelerometer')).accelerometer],
  ['BackgroundLocation', async () => (await import('./backgroundLocation')).backgroundLocation],
  ['BarcodeScanner', async () => (await import('./barcodeScanner')).barcodeScanner],
  ['Beacon', async () => (await import('./beacon')).beacon],
  ['Ble', async () => (await import('./ble')).ble],
  ['Calendar', async () => (await import('./calendar')).calendar],
  ['Camera', async () => (await import('./camera')).camera],
  ['Compass', async () => (await import('./compass')).compass],
  ['Contacts', async () => (await import('./contacts')).contacts],
  ['Device', async () => (await import('./device')).device],
  ['Facebook', async () => (await import('./facebook')).facebook],
  ['Geolocation', async () => (await import('./geolocation')).geolocation],
  ['Haptic', async () => (await import('./haptic')).haptic],
  ['Inappbrowser', async () => (await import('./inappbrowser')).inappbrowser],
  ['Keyboard', async () => (await import('./keyboard')).keyboard],
  ['Lscookies', async () => (await import('./lscookies')).lscookies],
  ['Media', async () => (await import('./media')).media],
  ['Nfc', async () => (await import('./nfc')).nfc],
  ['Notification', async () => (await import('./notification')).notification],
  ['Pdf', async () => (await import('./pdf')).pdf],
  ['Preferences', async () => (await import('./passedOn')).preferences],
  ['Shelldriverhandler', async () => (await import('./shelldriverhandler')).shelldriverhandler],
  ['SignInWithApple', async () => (await import('./signInWithApple')).signInWithApple],
  ['Sms', async () => (await import('./passedOn')).sms],
  ['SocialSharing', async () => (await import('./socialSharing')).socialSharing],
  ['Speech', async () => (await import('./speech')).speech],
  ['Sqlite', async () => (await import('./sqlite')).sqlite],
  ['StatusBar', async () => (await import('./passedOn')).statusBar],
  ['Stripe', async () => (await import('./passedOn')).stripe],
  ['Touchid', async () => (await import('./passedOn')).touchid],
  ['Vibration', async () => (await import('./passedOn')).vibration],
])
