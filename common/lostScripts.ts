// Scripts that don't come. The network has lost them, or a new version of the app has replaced them while somebody has the
// old page open. The new page opens where its user was.

import { patientFetch } from './patientFetch'

/** The first repetitions may only get the failures that the browser remembers. */
const MOST_TRIES = 3
/** Milliseconds until the next try where the last one hasn't helped. */
const PAUSE = 2000

/**
 * Resolves with what has been loaded. While the network is away, the user reads that. When the server has these scripts no
 * more, or they still don't come, the page is loaded again.
 */
export async function loadScripts<T>(load: () => Promise<T>): Promise<T> {
  for (let tries = 1; ; tries++) {
    try {
      return await load()
    } catch (error) {
      // It may also be a script that has come and fails.
      console.warn('Scripts were not loaded:', error)
      const { dataset } = document.querySelector<HTMLElement>('[data-app]') ?? {}
      const address = dataset?.app ?? location.href
      const { ok } = await patientFetch(address, { method: 'HEAD', cache: 'no-store' })
      if (ok && tries < MOST_TRIES) continue
      if (isReloaded()) await pause()
      await reloadPage()
      // This page has nothing more to do.
      await new Promise(() => undefined)
    }
  }
}

/** Loads the page again as soon as the server answers. Before that the user would lose what he still sees. */
export async function reloadPage(): Promise<void> {
  while (!(await patientFetch(location.href, { cache: 'no-cache' })).ok) await pause()
  location.reload()
}

function isReloaded(): boolean {
  const [visit] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[]
  return visit?.type === 'reload'
}

function pause(): Promise<unknown> {
  return new Promise((resolve) => setTimeout(resolve, PAUSE))
}
