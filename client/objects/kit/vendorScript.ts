// Scripts of services outside. The first widget that needs one loads it, and nobody else waits: a service that stays silent
// costs its own widgets.

import type { Client } from '../../widget'

const LIMIT = 20_000

const scripts = new Map<string, Promise<void>>()

/**
 * Resolves when the script has run, and has said that it is ready if `awaitReady` listens for that. One that fails is tried
 * again by whoever needs it next.
 */
export function vendorScript(client: Client, url: string, awaitReady?: () => Promise<void>): Promise<void> {
  const known = scripts.get(url)
  if (known) return known
  const isReady = awaitReady?.()
  // It may refuse before it has loaded.
  isReady?.catch(() => undefined)
  const arrival = Promise.race([
    client.mainFrame.loadScript(url).then(() => isReady),
    new Promise<never>((_, reject) => {
      setTimeout(
        () => reject(new Error(`The script of a service doesn't answer: ${url.split('?')[0]}`)),
        LIMIT,
      )
    }),
  ])
  scripts.set(url, arrival)
  arrival.catch(() => scripts.delete(url))
  return arrival
}
