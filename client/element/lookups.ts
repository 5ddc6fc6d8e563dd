// Asks candidates one after the other.

/** The first answer that isn't empty. */
export function firstOf<T, R>(
  items: readonly T[] | undefined,
  ask: (item: T) => R | undefined,
): R | undefined {
  for (const item of items ?? []) {
    const answer = ask(item)
    if (answer !== undefined) return answer
  }
  return undefined
}
