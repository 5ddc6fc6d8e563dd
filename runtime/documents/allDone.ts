// Starts the same work on many things at once.

/** Waits until all work has ended, also when some of it fails. Then it fails with the first error. */
export async function allDone<T, R>(items: readonly T[], work: (item: T) => Promise<R>): Promise<R[]> {
  const failures: unknown[] = []
  const results = await Promise.all(
    items.map(async (item) => {
      try {
        return await work(item)
      } catch (thrown) {
        failures.push(thrown)
        return undefined
      }
    }),
  )
  if (failures.length > 0) throw failures[0]
  return results as R[]
}
