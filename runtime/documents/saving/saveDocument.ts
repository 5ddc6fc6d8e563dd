// Saves a document with its children, here or on the cloud. A save that fails leaves the database and the documents as
// they were, so that it can be tried again. What the user changes while a save runs stays a change for the next one.

import { textForOthers, toError, withoutOrigin } from '../../errors/exceptions'
import { childDocuments, withDescendants } from '../tree/childCollections'
import { saveOnCloud } from './cloudSaves'
import { lendStore } from '../lentStores'
import type { Document } from '../document'
import { documentPlugin } from '../documentPlugin'
import type { DocumentSaveOptions } from './documentSaving'
import { Edits, isBeingSaved, outlastTransactions } from './edits'
import { ALL_LEVELS } from '../levels'
import { Refusal } from './refusal'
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
  const { savingLevel = -1 } = document.intProps
  return savingLevel >= childLevel || document.parent?.isSaving(childLevel + 1) === true
}

/**
 * `isPart`: the save is part of the caller's transaction, and the caller undoes all of it when the save fails. Gives
 * nothing when it fails.
 */
export async function write(
  { document }: Document,
  options: DocumentSaveOptions,
  isPart: boolean,
): Promise<WrittenDocument | null> {
  const { childLevel = ALL_LEVELS } = options
  if (!begin(document, childLevel)) return null
  const written = await attempt(document, options, async () => {
    const copy = new WrittenDocument(document, childLevel)
    return (await copy.write(isPart)) ? copy : null
  })
  if (!written) document.intProps.savingLevel = undefined
  return written
}

async function saveRemotely(document: Document, options: DocumentSaveOptions): Promise<boolean> {
  const { childLevel = ALL_LEVELS, revalidate = true, skipResetState = false } = options
  if (!begin(document, childLevel)) return false
  const isSaved = await attempt(document, options, () =>
    saveOnCloud(document, () => ({
      edits: new Edits([document], childLevel, 'remoteSave'),
      send: () => document.remoteSide.remoteSave(document, { childLevel, revalidate, skipResetState }),
      isPart: skipResetState,
    })),
  )
  document.intProps.savingLevel = undefined
  return isSaved === true
}

/** Until the save ends no other one may take the document or its children. */
function begin(document: Document, childLevel: number): boolean {
  const isTaken = document.isSaving(0) || withDescendants(document, childLevel).some(isBeingSaved)
  if (isTaken) {
    const text = `${document.getDNA()}: not saved because another save was still in progress`
    document.app.dttobj.addWarning('', text)
  } else document.intProps.savingLevel = childLevel
  return !isTaken
}

/** Gives nothing when the document isn't valid or the routine fails. The document's errors then tell why. */
async function attempt<T>(
  document: Document,
  { childLevel = ALL_LEVELS, revalidate = true, dataStore }: DocumentSaveOptions,
  routine: () => Promise<T>,
): Promise<T | null> {
  document.intProps.saveError = undefined
  try {
    return await lendStore(document, dataStore, async () => {
      await outlastTransactions(withDescendants(document, childLevel), document.dataStore)
      await checkSender(document)
      const isValid = !revalidate || (await document.validate({ reason: 'save', childLevel }))
      return isValid ? await routine() : null
    })
  } catch (thrown) {
    if (thrown instanceof Refusal) return null
    const error = toError(thrown)
    document.app.dttobj.addException('', error)
    document.setError(withoutOrigin(textForOthers(error)))
    document.intProps.saveError = error
    return null
  }
}

/** Saving a phone's document needs the phone's rights, whoever saves it. */
async function checkSender(document: Document): Promise<void> {
  if (document.intProps.isSent) await documentPlugin(document.app).mustAllowSave(document)
  else if (document.isRemoted()) for (const child of childDocuments(document)) await checkSender(child)
}
