// While the cloud saves documents, their user goes on working. The answer brings everything as it was sent; what has been
// changed, added or deleted since is put back as a new change.

import type { Collection } from './collection'
import type { Document } from './document'

/** What has been done to a document since it was sent. */
export interface Edits {
  readonly values: Map<string, unknown>
  deleted?: boolean
}

/** Notes all changes from now on. The function that comes back makes them again. `list`: the one that is saved as a whole. */
export function keepEdits(documents: readonly Document[], list?: Collection): () => void {
  const lists = documents.flatMap(({ intProps }) => [...(intProps.collections?.values() ?? [])])
  if (list) lists.push(list)
  for (const { intProps } of documents) intProps.edits = { values: new Map() }
  for (const collection of lists) collection.sent = new Set([...collection].map(({ document }) => document))
  return () => {
    for (const collection of lists) collection.sent = undefined
    for (const edited of documents) {
      const { edits } = edited.intProps
      edited.intProps.edits = undefined
      for (const [name, value] of edits?.values ?? []) edited.setValue(name, value, false)
      if (edits?.deleted !== undefined) edited.deleted = edits.deleted
    }
  }
}
