/**
 * Waits for the work, but at most so many milliseconds. Then this fails with the message, or without one gives nothing. The
 * work itself goes on.
 */
export function within<T>(milliseconds: number, work: Promise<T>, message: string): Promise<T>
export function within<T>(milliseconds: number, work: Promise<T>): Promise<T | undefined>
export async function within<T>(
  milliseconds: number,
  work: Promise<T>,
  message?: string,
): Promise<T | undefined> {
  // Made here, so that its stack tells who has waited.
  const error = message === undefined ? undefined : new Error(message)
  let timer: ReturnType<typeof setTimeout> | undefined
  const timeUp = new Promise<undefined>((resolve, reject) => {
    timer = setTimeout(() => (error ? reject(error) : resolve(undefined)), milliseconds)
  })
  try {
    return await Promise.race([work, timeUp])
  } finally {
    clearTimeout(timer)
  }
}
