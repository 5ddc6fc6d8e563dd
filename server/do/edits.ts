// While the cloud saves a document, its user goes on typing. The answer brings every value as it was sent; what has been
// typed since is put back as a new change.

import type { Document } from './document'

/** Notes every change of the documents from now on. The function that comes back makes them again. */
export function keepEdits(documents: readonly Document[]): () => void {
  for (const { intProps } of documents) intProps.edits = new Map()
  return () => {
    for (const edited of documents) {
      const { edits } = edited.intProps
      edited.intProps.edits = undefined
      for (const [name, value] of edits ?? []) edited.setValue(name, value, false)
    }
  }
}
