// Saves the changed documents of a collection, all of them or none.

import { keepChanges } from '../data/undoneSaves'
import { toError } from '../session/exceptions'
import type { Collection, CollectionSaveOptions } from './collection'
import { documentPlugin } from './documentPlugin'
import { keepEdits } from './edits'
import { ALL_LEVELS } from './levels'
import { Refusal } from './refusal'

export async function save(collection: Collection, given: CollectionSaveOptions): Promise<boolean> {
  const { remote = collection.remote, dataStore, ...options } = given
  const { childLevel = ALL_LEVELS, autoCommit = false } = options
  const complete = { revalidate: true, ...options, childLevel, autoCommit }
  const first = [...collection].find((document) => document.isModified())
  if (!first) return true
  try {
    if (remote) return await saveRemotely(collection, complete)
    const store = dataStore && collection.goodDataStore(dataStore) ? dataStore : collection.dataStore
    // Documents have hooks, too, from the first to the last.
    const run = (isPart: boolean) =>
      collection.collection.hooks.run(() =>
        saveDocuments(collection, { ...complete, dataStore: store }, isPart),
      )
    if (!store || autoCommit) await run(false)
    else {
      const { app } = collection
      await app.application.documents.openSaves.run(app, store, async () => {
        await run(true)
        keepChanges(store, collection.getAllDocuments(childLevel))
      })
      collection.setOriginal({ childLevel, updateRelatedProperties: true })
    }
    return true
  } catch (thrown) {
    if (thrown instanceof Refusal) return false
    const error = toError(thrown)
    // A phone whose documents are saved here gets no hook's call, but it gets the documents back.
    first.rowError = error.message
    first.updateElement()
    collection.fireOnError(error, { source: 'save', row: first })
    return false
  }
}

async function saveRemotely(collection: Collection, options: CollectionSaveOptions): Promise<boolean> {
  const restoreEdits = keepEdits(collection.getAllDocuments(), collection)
  try {
    return await documentPlugin(collection.app).remoteSaveCollection(collection, options)
  } finally {
    restoreEdits()
  }
}

/** `isPart`: of a transaction, so that each document counts as changed until everything is stored. */
async function saveDocuments(
  collection: Collection,
  options: CollectionSaveOptions,
  isPart: boolean,
): Promise<void> {
  const { hooks } = collection.app.application.documents.openSaves
  await hooks.run(() => collection.beforeSave?.())
  for (const document of Array.from(collection)) {
    if (!document.isModified()) continue
    if (!(await document.save({ ...options, skipResetState: isPart }))) throw new Refusal()
    if (!isPart && document.deleted) collection.remove(document)
  }
  await hooks.run(() => collection.afterSave?.())
}
