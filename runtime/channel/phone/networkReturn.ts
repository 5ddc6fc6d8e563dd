// Asks the cloud over new connections whether the network carries anything. One that it has swallowed stays silent, also when
// the network is back.

/** Answered without any work. */
const ADDRESS = '/client/configuration.json'
const PATIENCE = 3000
/** Milliseconds between two questions. */
const PAUSE = 1500
/** Milliseconds. A socket that comes up by then needs no help. */
const CALM = 2000

/**
 * Calls the listener once, when the cloud answers. `wasSilent`: an earlier question has no answer. Gives what ends the
 * questions.
 */
export function onAnswer(cloud: string, listener: (wasSilent: boolean) => void): () => void {
  let isOver = false
  let timer: ReturnType<typeof setTimeout> | undefined
  const end = (): void => {
    isOver = true
    clearTimeout(timer)
  }
  const answered = (wasSilent: boolean): void => {
    if (isOver) return
    end()
    listener(wasSilent)
  }
  const ask = (wasSilent: boolean): void => {
    timer = setTimeout(() => ask(true), PAUSE)
    // Without cookies it gets a connection of its own. The others have fallen silent, too, and the browser would try them all.
    const options: RequestInit = {
      method: 'HEAD',
      mode: 'no-cors',
      cache: 'no-store',
      credentials: 'omit',
    }
    fetch(new URL(ADDRESS, cloud), { ...options, signal: AbortSignal.timeout(PATIENCE) }).then(
      () => answered(wasSilent),
      () => undefined,
    )
  }
  ask(false)
  return end
}

/** Calls the listener when the cloud answers again after a silence, and not when it only takes its time. */
export function onNetworkReturn(cloud: string, listener: () => void): () => void {
  let end = (): void => clearTimeout(timer)
  const timer = setTimeout(() => {
    end = onAnswer(cloud, (wasSilent) => wasSilent && listener())
  }, CALM)
  return () => end()
}
