// Saves a document with its children, here or on the cloud. A save that fails leaves the database and the documents as
// they were, so that it can be tried again. What the user changes while a save runs stays a change for the next one.

import { textForOthers, toError, withoutOrigin } from '../../errors/exceptions'
import { isGone } from '../changes/documentState'
import { childDocuments, withDescendants } from '../tree/childCollections'
import { saveOnCloud } from './cloudSaves'
import { lendStore } from '../lentStores'
import type { Document } from '../document'
import { documentPlugin } from '../documentPlugin'
import type { DocumentSaveOptions } from './documentSaving'
import { Edits, findSave } from './edits'
import { ALL_LEVELS } from '../levels'
import { Refusal } from './refusal'
import { DocumentSave, whenFree } from './runningSaves'
import type { RunningSave } from './runningSaves'
import { WrittenDocument } from './writtenDocument'

export async function save(row: Document, given: DocumentSaveOptions): Promise<boolean> {
  const { document } = row
  const { remote = document.remote, skipResetState = false, ...options } = given
  if (remote) return saveRemotely(document, { ...options, skipResetState })
  const written = await write(document, options, skipResetState)
  if (skipResetState) written?.dismiss()
  else written?.accept()
  return written !== null
}

/** Whether a save is running that reaches this many levels below the document. */
export function isSaving(document: Document, childLevel: number): boolean {
  return findSaveAbove(document, childLevel) !== undefined
}

/**
 * `isPart`: the save is part of the caller's transaction, and the caller undoes all of it when the save fails. Gives
 * nothing when it fails.
 */
export function write(
  { document }: Document,
  options: DocumentSaveOptions,
  isPart: boolean,
): Promise<WrittenDocument | null> {
  const routine = async (): Promise<WrittenDocument | null> => {
    const copy = new WrittenDocument(document, options.childLevel ?? ALL_LEVELS)
    return (await copy.write(isPart)) ? copy : null
  }
  return attempt(document, options, routine, isPart)
}

async function saveRemotely(document: Document, options: DocumentSaveOptions): Promise<boolean> {
  const { childLevel = ALL_LEVELS, revalidate = true, skipResetState = false } = options
  const isSaved = await attempt(document, options, (save) => {
    save.stage = 'sending'
    return saveOnCloud(document, () => {
      if ((save.isRepeated || isGone(document)) && !document.isModified()) return undefined
      return {
        edits: new Edits([document], childLevel, 'remoteSave'),
        send: () => document.remoteSide.remoteSave(document, { childLevel, revalidate, skipResetState }),
        isPart: skipResetState,
      }
    })
  })
  if (isSaved) document.intProps.save?.end()
  return isSaved === true
}

/**
 * Gives nothing when the document isn't valid or the routine fails. The document's errors then tell why. Otherwise the caller
 * ends the save.
 */
async function attempt<T>(
  document: Document,
  options: DocumentSaveOptions,
  routine: (save: DocumentSave) => Promise<T>,
  isPart = false,
): Promise<T | null> {
  const { childLevel = ALL_LEVELS, revalidate = true, dataStore } = options
  const { intProps } = document
  let save: DocumentSave | undefined
  let result: T | null = null
  try {
    const begun = (save = await begin(document, options, isPart))
    intProps.saveError = undefined
    const { listSaves } = document.app.application
    const run = (): Promise<T | null> =>
      lendStore(document, dataStore, async () => {
        await checkSender(document)
        if (revalidate && !(await document.validate({ reason: 'save', childLevel }))) return null
        begun.stage = 'writing'
        return routine(begun)
      })
    result = await (listSaves ? listSaves.run({ outer: listSaves.current() }, run) : run())
  } catch (thrown) {
    if (!(thrown instanceof Refusal)) {
      const error = toError(thrown)
      document.app.dttobj.addException('', error)
      document.setError(withoutOrigin(textForOthers(error)))
      intProps.saveError = error
    }
  }
  if (!result) save?.end()
  return result
}

/** Waits for other saves of the document and its children, and then keeps them out. */
async function begin(
  document: Document,
  { childLevel = ALL_LEVELS, dataStore }: DocumentSaveOptions,
  isPart: boolean,
): Promise<DocumentSave> {
  const store = dataStore && document.goodDataStore(dataStore) ? dataStore : document.dataStore
  let isRepeated = false
  const find = (): RunningSave | undefined => {
    const above = findSaveAbove(document, 0)
    const other = above ?? findSave(withDescendants(document, childLevel), store)
    if (other) isRepeated = above !== undefined
    return other
  }
  const take = (): DocumentSave => new DocumentSave(document, childLevel, isRepeated)
  // The list whose part it is has a transaction, for whose end the other save may be waiting.
  const save = isPart && find() ? undefined : await whenFree(find, take, document.app, store)
  if (save) return save
  const text = `${document.getDNA()}: not saved because another save was still in progress`
  document.app.dttobj.addWarning('', text)
  throw new Refusal()
}

function findSaveAbove(
  { intProps: { save }, parent }: Document,
  childLevel: number,
): RunningSave | undefined {
  return save && save.childLevel >= childLevel ? save : parent && findSaveAbove(parent, childLevel + 1)
}

/** Saving a phone's document needs the phone's rights, whoever saves it. */
async function checkSender(document: Document): Promise<void> {
  if (document.intProps.isSent) await documentPlugin(document.app).mustAllowSave(document)
  else if (document.isRemoted()) for (const child of childDocuments(document)) await checkSender(child)
}
