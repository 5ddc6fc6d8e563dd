// The scripts of the app, which the page names.

import { hasNoCookies, siteStorage } from '../browser/storage'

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

/** Loads scripts before they are needed. */
export function preload(addresses: string): void {
  for (const href of addresses.split(' ').filter(Boolean)) {
    const link = document.createElement('link')
    document.head.append(Object.assign(link, { rel: 'modulepreload', href }))
  }
}

/** The app will begin by asking the host for the cookies that it keeps. Behind its scripts, the answer would come last. */
export function preloadCookies(): void {
  const storage = siteStorage()
  if (!storage || !hasNoCookies(storage)) return
  const link = Object.assign(document.createElement('link'), { rel: 'preload', as: 'fetch', href: 'kept' })
  link.crossOrigin = ''
  document.head.append(link)
}

/** Resolves when it runs. */
export function addScript(): Promise<unknown> {
  const script = document.createElement('script')
  return new Promise((resolve, reject) => {
    Object.assign(script, { type: 'module', src: scripts.app, onload: resolve, onerror: reject })
    document.head.append(script)
  })
}
