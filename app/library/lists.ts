// Finds the common elements of two lists, and joins lists without repetitions. Nothing of ours needs it yet.

/** Also sorts both lists as texts, so that 10 comes before 9. */
export function getMatchingArray<T extends string | number>(ary1: T[], ary2: T[]): T[] {
  for (const list of [ary1, ary2]) list.sort((a, b) => (String(a) < String(b) ? -1 : 1))
  return ary1.filter((element) => ary2.includes(element))
}

/** The first list, followed by those elements of the second that it doesn't have. */
export function concatArray<T>(ary1: readonly T[], ary2: readonly T[]): T[] {
  const known = new Set(ary1)
  return [...ary1, ...ary2.filter((element) => !known.has(element))]
}
