// Scripts of outside services. The first widget that needs one loads it, and nobody else waits. When a service doesn't
// answer, only its own widgets don't work.

import { within } from '../../../common/within'
import type { Client } from '../../widget'

const LIMIT = 20_000

const scripts = new Map<string, Promise<void>>()

/**
 * Resolves when the script has run. With `awaitReady` it also waits until the script says that it is ready. After a
 * failure the next caller tries again.
 */
export function vendorScript(client: Client, url: string, awaitReady?: () => Promise<void>): Promise<void> {
  const known = scripts.get(url)
  if (known) return known
  const isReady = awaitReady?.()
  // This can fail even before the script has loaded.
  isReady?.catch(() => undefined)
  const arrival = within(
    LIMIT,
    client.mainFrame.loadScript(url).then(() => isReady),
    `The script of a service doesn't answer: ${url.split('?')[0]}`,
  )
  scripts.set(url, arrival)
  arrival.catch(() => scripts.delete(url))
  return arrival
}
