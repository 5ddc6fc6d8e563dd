// The scripts of the app, which the page names in its head.

import { siteStorage } from '../browser/storage'

interface AppScripts {
  /** The address of the script that starts the app. */
  app: string
  /** What that script imports. */
  parts: string
  /** What the other screens need. */
  others: string
}

/** Addresses are parted by blanks. */
export const scripts = document.querySelector<HTMLElement>('[data-app]')!.dataset as unknown as AppScripts
const KEPT = 'appScript'

/** Whether an earlier visit has brought them, so that the browser takes them from its cache. */
export function areKept(): boolean {
  return siteStorage()?.getItem(KEPT) === scripts.app
}

export function noteKept(): void {
  siteStorage()?.setItem(KEPT, scripts.app)
}

/** Loads scripts before they are needed. */
export function preload(addresses: string): void {
  for (const href of addresses.split(' ').filter(Boolean)) {
    const link = document.createElement('link')
    document.head.append(Object.assign(link, { rel: 'modulepreload', href }))
  }
}
