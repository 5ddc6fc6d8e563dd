// Saves the changed documents of a collection, all of them or none.

import { textForOthers, toError, withoutOrigin } from '../../errors/exceptions'
import { translatorOf } from '../../session/translation'
import { saveOnCloud } from './cloudSaves'
import type { Collection, CollectionSaveOptions } from '../collection'
import type { Document } from '../document'
import { remoteSide } from '../documentPlugin'
import { documentsOf } from '../documents'
import { Edits } from './edits'
import { ALL_LEVELS } from '../levels'
import { Refusal } from './refusal'
import { writeListed } from './saveDocument'
import { findSave, RunningSave, whenFree } from './runningSaves'
import type { WrittenDocument } from './writtenDocument'

type CompleteOptions = CollectionSaveOptions & { childLevel: number }

export async function save(collection: Collection, given: CollectionSaveOptions): Promise<boolean> {
  const { remote = collection.remote, dataStore, ...options } = given
  const complete = { childLevel: ALL_LEVELS, revalidate: true, autoCommit: false, ...options }
  try {
    const side = remote ? remoteSide(collection.app, collection.rowClass?.schema) : undefined
    const saveList = side?.remoteSaveCollection?.bind(side)
    if (saveList) return await send(collection, complete.childLevel, () => saveList(collection, complete))
    const own = dataStore && collection.goodDataStore(dataStore) ? dataStore : collection.dataStore
    await write(collection, { ...complete, ...(side ? { remote } : { dataStore: own }) })
    return true
  } catch (thrown) {
    if (thrown instanceof Refusal) return false
    const error = toError(thrown)
    const first = findChanged(collection)
    // The error also stands in a document: a phone gets its documents back, but no call of `onError`.
    if (first) first.rowError = translatorOf(first.app)({ t: withoutOrigin(textForOthers(error)) })
    first?.updateElement()
    collection.fireOnError(error, { source: 'save', row: first })
    return false
  }
}

function findChanged(collection: Collection): Document | undefined {
  return [...collection].find((document) => document.isModified())
}

/** Saves all documents at once where they are kept. */
async function send(
  collection: Collection,
  childLevel: number,
  saveList: () => Promise<boolean>,
): Promise<boolean> {
  const find = (): RunningSave | undefined => findSave(collection.getAllDocuments()) ?? collection.edits?.save
  const begin = (): Promise<boolean> | true => {
    if (!findChanged(collection)) return true
    // New children are known by their parents' keys.
    for (const document of collection) if (document.isModified()) document.reconnectFK(ALL_LEVELS)
    const edits = new Edits(collection, childLevel, new RunningSave('sending'))
    edits.takeList(collection, collection)
    collection.edits = edits
    return saveOnCloud(edits, saveList)
  }
  return (await whenFree(find, begin, collection.app)) ?? false
}

/** Without a database, the documents are kept elsewhere, each by itself. */
async function write(collection: Collection, options: CompleteOptions): Promise<void> {
  const { app } = collection
  const { dataStore: store, autoCommit } = options
  // Who can't wait is refused by the documents.
  await whenFree(
    () => findSave(collection.getAllDocuments(), store),
    () => undefined,
    app,
    store,
  )
  if (!findChanged(collection)) return
  const { openSaves } = documentsOf(app.application)
  // Hooks of documents also run from the first document to the last.
  if (!store || autoCommit) await collection.collection.hooks.run(() => saveEach(collection, options))
  else await saveTogether(collection, options, (save) => openSaves.run(app, store, save))
}

/** Saves each document by itself. */
function saveEach(collection: Collection, options: CompleteOptions): Promise<void> {
  return withHooks(collection, async (document) => {
    const wasDeleted = document.deleted
    if (!(await document.save(options))) throw new Refusal()
    // What its user has deleted meanwhile is still to be deleted there.
    if (wasDeleted && document.deleted) collection.remove(document)
  })
}

/** No document counts as stored before all are. */
async function saveTogether(
  collection: Collection,
  options: CompleteOptions,
  run: (save: () => Promise<void>) => Promise<void>,
): Promise<void> {
  const written: WrittenDocument[] = []
  const saveAll = () =>
    withHooks(collection, async (document) => {
      const saved = await writeListed(collection, document, options)
      if (!saved) throw new Refusal()
      written.push(saved)
    })
  try {
    await run(() => collection.collection.hooks.run(saveAll))
  } catch (thrown) {
    for (const document of written) document.dismiss()
    throw thrown
  }
  for (const document of written) document.accept()
}

async function withHooks(
  collection: Collection,
  saveDocument: (document: Document) => Promise<void>,
): Promise<void> {
  const { hooks } = documentsOf(collection.app.application).openSaves
  await hooks.run(() => collection.beforeSave?.())
  for (const document of Array.from(collection)) if (document.isModified()) await saveDocument(document)
  await hooks.run(() => collection.afterSave?.())
}
