// Saves a document with its children. The save waits until no other one has them (runningSaves.ts), checks them, and
// writes a copy of them here (writtenDocument.ts) or sends them (cloudSaves.ts). Then they become what the save has made
// of them, with what their user has done meanwhile on top (edits.ts). When it fails, they stay as they are. README.md lists the
// cases.

import { textForOthers, toError, withoutOrigin } from '../../errors/exceptions'
import { isGone } from '../changes/documentState'
import { childDocuments } from '../tree/childCollections'
import { saveOnCloud } from './cloudSaves'
import { lendStore } from '../lentStores'
import type { Collection } from '../collection'
import type { Document } from '../document'
import { documentPlugin } from '../documentPlugin'
import type { DocumentSaveOptions } from './documentSaving'
import { Edits } from './edits'
import { ALL_LEVELS } from '../levels'
import { Refusal } from './refusal'
import { beginSave, findSaveAbove } from './runningSaves'
import type { DocumentSave } from './runningSaves'
import { WrittenDocument } from './writtenDocument'

export async function save(row: Document, given: DocumentSaveOptions): Promise<boolean> {
  const { document } = row
  const { remote = document.remote, skipResetState = false } = given
  const options = { ...given, remote }
  const isPart = skipResetState && !remote
  const isSaved = await attempt(document, options, isPart, async (save) => {
    if ((save.isRepeated || isGone(document)) && !document.isModified()) {
      save.end()
      return true
    }
    return remote ? send(save, options) : write(save, isPart)
  })
  return isSaved === true
}

/** Whether a save is running that reaches this many levels below the document. */
export function isSaving(document: Document, childLevel: number): boolean {
  return findSaveAbove(document, childLevel) !== undefined
}

/**
 * Writes a document of the list within the list's transaction. The caller says afterwards whether that was stored. Gives nothing when
 * it fails.
 */
export function writeListed(
  list: Collection,
  { document }: Document,
  options: DocumentSaveOptions,
): Promise<WrittenDocument | null> {
  return attempt(document, options, true, async (save) => {
    const written = new WrittenDocument(save, list)
    await written.write(true)
    return written
  })
}

async function write(save: DocumentSave, isPart: boolean): Promise<true> {
  const written = new WrittenDocument(save)
  await written.write(isPart)
  // The caller knows best when his transaction is stored.
  if (isPart) written.dismiss()
  else written.accept()
  return true
}

function send(save: DocumentSave, options: DocumentSaveOptions): Promise<boolean> {
  const { document, childLevel } = save
  const { revalidate = true, skipResetState = false } = options
  const ask = () => document.remoteSide.remoteSave(document, { childLevel, revalidate, skipResetState })
  save.stage = 'sending'
  return saveOnCloud(new Edits([document], childLevel, save), ask, skipResetState)
}

/**
 * Runs the routine once the document is free and valid. Gives nothing when it isn't, or the routine fails: the document's errors then
 * tell why. Otherwise the routine ends the save.
 *
 * `isPart`: the save is part of the caller's transaction, and the caller undoes all of it when the save fails.
 */
async function attempt<T>(
  document: Document,
  options: DocumentSaveOptions,
  isPart: boolean,
  routine: (save: DocumentSave) => Promise<T>,
): Promise<T | null> {
  const { childLevel = ALL_LEVELS, revalidate = true, dataStore } = options
  const { listSaves } = document.app.application
  let save: DocumentSave | undefined
  try {
    const begun = (save = await beginSave(document, options, isPart))
    document.intProps.saveError = undefined
    const run = (): Promise<T> =>
      lendStore(document, dataStore, async () => {
        await limitToSender(document)
        if (revalidate && !(await document.validate({ reason: 'save', childLevel }))) throw new Refusal()
        return routine(begun)
      })
    return await (listSaves ? listSaves.run({ outer: listSaves.current() }, run) : run())
  } catch (thrown) {
    save?.end()
    if (!(thrown instanceof Refusal)) {
      const error = toError(thrown)
      document.app.dttobj.addException('', error)
      document.setError(withoutOrigin(textForOthers(error)))
      document.intProps.saveError = error
    }
    return null
  }
}

/** Nothing more is saved of a phone's document than the phone may save, whoever saves it. */
async function limitToSender(document: Document): Promise<void> {
  if (document.intProps.isSent) await documentPlugin(document.app).limitToRights(document)
  else if (document.isRemoted()) for (const child of childDocuments(document)) await limitToSender(child)
}
