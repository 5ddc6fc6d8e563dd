// All adapters, by the names that a launcher's configuration gives to its plugins. An adapter is loaded when it is configured.

import type { MakeAdapter } from './adapter'

export const ADAPTERS: ReadonlyMap<string, () => Promise<MakeAdapter>> = new Map<
  string,
  () => Promise<MakeAdapter>
>([
  ['Camera', async () => (await import('./camera')).camera],
  ['Compass', async () => (await import('./compass')).compass],
  ['Device', async () => (await import('./device')).device],
  ['Facebook', async () => (await import('./facebook')).facebook],
  ['Geolocation', async () => (await import('./geolocation')).geolocation],
  ['Inappbrowser', async () => (await import('./inappbrowser')).inappbrowser],
  ['Keyboard', async () => (await import('./keyboard')).keyboard],
  ['Lscookies', async () => (await import('./lscookies')).lscookies],
  ['Notification', async () => (await import('./notification')).notification],
  ['Shelldriverhandler', async () => (await import('./shelldriverhandler')).shelldriverhandler],
  ['SocialSharing', async () => (await import('./socialSharing')).socialSharing],
  ['Sqlite', async () => (await import('./sqlite')).sqlite],
  ['StatusBar', async () => (await import('./passedOn')).statusBar],
])
