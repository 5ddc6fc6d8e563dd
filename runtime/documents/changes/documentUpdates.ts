// Brings a change of a document to all that hold a copy of it.

import { inBackground } from '../../errors/inBackground'
import { childCollections } from '../tree/childCollections'
import type { Document } from '../document'
import { documentPlugin } from '../documentPlugin'
import type { DocUpdateOptions } from '../documentPlugin'
import { heldDocuments } from '../tree/documentTree'

/** Announces a change of the document. The options say whom it concerns, or else the class does. */
export function notifyDocUpdate(document: Document, options: DocUpdateOptions): void {
  const plugin = documentPlugin(document.app)
  if ('topics' in options) plugin.notifyDocUpdate(document, options)
  else
    inBackground(document.app, async () => {
      const { topics } = await getTopics(document)
      plugin.notifyDocUpdate(document, { topics, ...options })
    })
}

async function getTopics(document: Document): Promise<{ topics?: unknown }> {
  const options = { topics: '*' as unknown }
  await document.onGetTopics?.(options)
  return options
}

export function handleDocUpdate(document: Document, changed: Document, passOn: () => void): void {
  const { app } = document
  if (!app.checkDocUpdateLoop(document)) return
  const options = { skip: false }
  if (document.onDocUpdate) inBackground(app, () => document.onDocUpdate?.(changed, options))
  if (options.skip) return
  if (!changed.inserted && changed.getDNA() === document.getDNA()) {
    if (changed.deleted) document.collection?.remove(document)
    else takeChanges(document, changed)
    return
  }
  // The changed document may be somewhere below.
  for (const held of heldDocuments(document)) held.handleDocUpdate(changed)
  passOn()
  for (const [collection] of childCollections(document)) collection.handleDocUpdate(changed)
}

/** The new values don't count as changes of this copy. */
function takeChanges(document: Document, changed: Document): void {
  for (const name of changed.originalValues?.keys() ?? []) {
    // Notices leave out what is null.
    const value = changed.getColumn(name) ?? null
    document.setValue(name, value, true, true)
    document.setOriginalValue(name, value)
  }
}
