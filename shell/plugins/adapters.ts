// All adapters, by the names that a launcher's configuration gives to its plugins. An adapter is loaded when it is configured.

import type { MakeAdapter } from './adapter'

export const ADAPTERS: ReadonlyMap<string, () => Promise<MakeAdapter>> = new Map<
  string,
  () => Promise<MakeAdapter>
>([
  ['Geolocation', async () => (await import('./geolocation')).geolocation],
  ['Lscookies', async () => (await import('./lscookies')).lscookies],
  ['Notification', async () => (await import('./notification')).notification],
  ['Shelldriverhandler', async () => (await import('./shelldriverhandler')).shelldriverhandler],
  ['StatusBar', async () => (await import('./passedOn')).statusBar],
])
