// Finds the labels that a typed text means: those that begin with it. If there are none, those with a word that does,
// and at last those that contain it.

const WAYS: readonly ((label: string, text: string) => boolean)[] = [
  (label, text) => label.startsWith(text),
  (label, text) => label.includes(` ${text}`),
  (label, text) => label.includes(text),
]

/** The positions of the matching labels. */
export function matchingLabels(labels: readonly string[], typed: string): ReadonlySet<number> {
  const text = typed.toLowerCase()
  for (const matches of WAYS) {
    const found = labels.flatMap((label, at) => (matches(label.toLowerCase(), text) ? [at] : []))
    if (found.length > 0) return new Set(found)
  }
  return new Set()
}
