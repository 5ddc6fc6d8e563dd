// Notices that a silent network is back. A connection that it has swallowed stays silent for up to half a minute, because the
// phone asks again at longer and longer distances.

/** Answered without any work. */
const ADDRESS = '/client/configuration.json'
/** Milliseconds. A connection that comes up by then needs no help. */
const CALM = 2000
const PATIENCE = 3000
const PAUSE = 1000

/**
 * Calls the listener when the cloud answers again after a silence, and not when it only takes its time. Gives what ends the
 * watch.
 */
export function onNetworkReturn(cloud: string, listener: () => void): () => void {
  let wasSilent = false
  let isOver = false
  const look = (): void => {
    // Without cookies it gets a connection of its own. The others have fallen silent, too, and the browser would try them all.
    const options: RequestInit = {
      method: 'HEAD',
      mode: 'no-cors',
      cache: 'no-store',
      credentials: 'omit',
    }
    fetch(new URL(ADDRESS, cloud), { ...options, signal: AbortSignal.timeout(PATIENCE) }).then(
      () => {
        if (wasSilent && !isOver) listener()
        return undefined
      },
      () => {
        wasSilent = true
        if (!isOver) timer = setTimeout(look, PAUSE)
      },
    )
  }
  let timer = setTimeout(look, CALM)
  return () => {
    isOver = true
    clearTimeout(timer)
  }
}
