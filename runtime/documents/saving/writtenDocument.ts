// A document with its children while it is being saved here. A copy is written, so that hooks don't see what the user
// does meanwhile. Then the document becomes what the copy is, with the user's later changes on top. When the save fails,
// the document stays as it is.
//
// When the save has a transaction of its own, that is committed first, and then the document takes what was written. When it
// is part of a larger one, the document takes it at once, and is as before if that one is undone.

import type { Database } from '../../database/database'
import { isGone } from '../changes/documentState'
import { childCollections, withDescendants } from '../tree/childCollections'
import type { Collection } from '../collection'
import type { Document } from '../document'
import { documentsOf } from '../documents'
import { Edits, ONLY_NOTES } from './edits'
import { ALL_LEVELS } from '../levels'
import { refreshRelated } from '../loading/relatedProperties'
import { runPhases } from './documentSaving'
import { RunningSave } from './runningSaves'
import type { DocumentSave } from './runningSaves'
import { copyForSave } from './workingCopy'

export class WrittenDocument {
  private readonly copy: Document
  private readonly edits: Edits
  /** Properties that were stored, each with its document. */
  private readonly stored: [Document, string][] = []

  /** `list`: the list that is saved as a whole, and loses its deleted documents. */
  constructor(
    private readonly save: DocumentSave,
    private readonly list?: Collection,
  ) {
    const { document, childLevel } = save
    save.stage = 'writing'
    this.copy = copyForSave(document)
    this.edits = new Edits([document], childLevel, save)
  }

  /** `isPart`: the caller undoes the whole transaction when the save fails. */
  async write(isPart: boolean): Promise<void> {
    const { dataStore: store, app } = this.copy
    try {
      if (!store) await this.run()
      else if (isPart) await store.transaction(() => this.run(store))
      // When this save fails, the rest of somebody else's transaction goes on.
      else await documentsOf(app.application).openSaves.run(app, store, () => this.run(store))
    } catch (thrown) {
      this.dismiss()
      takeErrors(this.copy)
      throw thrown
    }
  }

  /** The document takes what was written. */
  accept(): void {
    const { save, copy } = this
    // Somebody has needed the document while work after the commit still ran.
    if (save.stage === 'over') return
    if (save.takeStored) save.takeStored()
    else if (copy.dataStore) this.takeBeforeCommit()
    // A service elsewhere has no transactions.
    else this.take()
  }

  /** The document stays as it is. */
  dismiss(): void {
    this.edits.end()
  }

  private async run(store?: Database): Promise<void> {
    store?.onTransactionEnd((isStored) => this.onTransactionEnd(isStored))
    await runPhases(this.copy, this.save.childLevel)
  }

  /** The transaction ends before the document has taken anything, unless `takeBeforeCommit` says what is to be done then. */
  private onTransactionEnd = (isStored: boolean): void => {
    if (!isStored) return this.dismiss()
    this.settle()
    this.save.takeStored = () => this.take()
  }

  private takeBeforeCommit(): void {
    const { document } = this.save
    const before = this.copyBefore()
    this.take()
    const originals = before.map(({ intProps }) => intProps.original!)
    const since = new Edits(originals, ONLY_NOTES, new RunningSave('undoable'))
    const isDropped = isGone(document)
    this.onTransactionEnd = (isStored) => {
      if (isStored) return since.end()
      for (const earlier of before)
        earlier.intProps.original!.copyFrom(earlier, { fickle: true, edits: since })
      since.putBack(false)
      if (isDropped) this.list?.add(document)
    }
  }

  /** The copy is as it is stored. Work that hooks have left for after the commit may change and save it again. */
  private settle(): void {
    const { copy, save } = this
    copy.intProps.save = undefined
    for (const { intProps, originalValues } of withDescendants(copy, save.childLevel))
      for (const name of originalValues?.keys() ?? [])
        if (intProps.original) this.stored.push([intProps.original, name])
    copy.setOriginal({ childLevel: save.childLevel })
  }

  private take(): void {
    const { copy, save, edits, list } = this
    if (!save.takeStored) this.settle()
    save.document.copyFrom(copy, { fickle: true, edits })
    // What hooks have added belongs to the document from now on.
    for (const { intProps, parent, collection } of withDescendants(copy, ALL_LEVELS))
      if (!intProps.original) Object.assign(intProps, { oldParent: parent, oldCollection: collection })
    edits.putBack(true)
    for (const [document, name] of this.stored) refreshRelated(document, name)
    if (isGone(save.document)) list?.remove(save.document)
  }

  /** Copies of the document and of what its user has moved out of it since. */
  private copyBefore(): Document[] {
    // Hooks may have filled collections that the document hasn't made yet. They are made now, so that undoing the save
    // can empty them.
    for (const each of withDescendants(this.copy, ALL_LEVELS))
      for (const [, { name }] of childCollections(each)) each.intProps.original?.getColl(name)
    return [this.save.document, ...this.edits.listMovedAway()].map(copyForSave)
  }
}

/** Gives the document the errors that hooks have set on the copy. */
function takeErrors(copy: Document): void {
  for (const { intProps, schema, rowError, columnsErrors } of withDescendants(copy, ALL_LEVELS)) {
    const { original } = intProps
    original?.setError(rowError)
    for (const { name } of schema.properties) original?.setError(columnsErrors.get(name) ?? '', name)
  }
}
