import { systemClock } from './clock'
import type { Clock, Timer } from './clock'

/**
 * Waits for the work, but at most so many milliseconds. Then this fails with the message, or without one gives nothing. The
 * work itself goes on.
 */
export function within<T>(milliseconds: number, work: Promise<T>, message: string, clock?: Clock): Promise<T>
export function within<T>(
  milliseconds: number,
  work: Promise<T>,
  message?: undefined,
  clock?: Clock,
): Promise<T | undefined>
export async function within<T>(
  milliseconds: number,
  work: Promise<T>,
  message?: string,
  clock = systemClock,
): Promise<T | undefined> {
  // Made here, so that its stack tells who has waited.
  const error = message === undefined ? undefined : new Error(message)
  let timer: Timer | undefined
  const timeUp = new Promise<undefined>((resolve, reject) => {
    timer = clock.start(milliseconds, () => (error ? reject(error) : resolve(undefined)))
  })
  try {
    return await Promise.race([work, timeUp])
  } finally {
    clock.stop(timer)
  }
}
