// A document on its way into the database, with its children. It is written from a copy, so that its hooks don't see what
// the user does meanwhile. Once everything is stored the document becomes what was written; until then it counts as being
// saved, and when the save fails it stays as it is.

import type { Database } from '../database/database'
import { withDescendants } from './childCollections'
import type { Collection } from './collection'
import type { Document } from './document'
import { Edits } from './edits'
import { ALL_LEVELS } from './levels'
import { Refusal } from './refusal'
import { runPhases } from './documentSaving'
import { copyForSave } from './workingCopy'

export class WrittenDocument {
  private readonly copy: Document
  private readonly edits: Edits
  /** How the transaction has ended, once it has. */
  private isStored: boolean | undefined
  private onEnd: ((isStored: boolean) => void) | undefined

  constructor(
    private readonly document: Document,
    private readonly childLevel: number,
  ) {
    this.copy = copyForSave(document)
    this.edits = new Edits([document], childLevel, 'save')
  }

  /** `isPart`: of a transaction of the caller, who undoes all of it when this fails. False: the errors tell why. */
  async write(isPart: boolean): Promise<boolean> {
    const { dataStore: store, app } = this.copy
    try {
      if (!store) await runPhases(this.copy, this.childLevel)
      else if (isPart) await store.transaction(() => this.run(store))
      // Inside somebody else's transaction a save that fails must not take the rest with it, unless he says he does.
      else await app.application.documents.openSaves.run(app, store, () => this.run(store))
      return true
    } catch (thrown) {
      this.edits.end()
      takeErrors(this.copy)
      if (thrown instanceof Refusal) return false
      throw thrown
    }
  }

  /** The document becomes what was written. `list`: the one that is saved as a whole, which drops what was deleted. */
  accept(list?: Collection): void {
    const { document, copy, edits } = this
    this.dismiss()
    if (this.isStored === false) return
    // A transaction around the save may still be undone.
    const before = copy.dataStore && this.isStored === undefined ? copyForSave(document) : undefined
    const made = withDescendants(copy, this.childLevel).filter(({ intProps }) => !intProps.original)
    document.copyFrom(copy, { fickle: true, edits })
    // Hooks have added them, and they are stored with the others.
    for (const each of made)
      if (each.deleted) each.collection?.remove(each)
      else each.setOriginal({ childLevel: 0 })
    edits.putBack(true)
    // Its hooks may still have it.
    copy.setOriginal()
    const isDropped = list !== undefined && document.deleted && copy.deleted
    if (isDropped) list.remove(document)
    if (!before) return
    const since = new Edits([document], ALL_LEVELS, 'undo')
    this.onEnd = (isStored) => {
      if (!isStored) document.copyFrom(before, { fickle: true, edits: since })
      since.putBack(false)
      if (!isStored && isDropped) list.add(document)
    }
  }

  /** The document stays what it is. */
  dismiss(): void {
    for (const { intProps } of [this.document, this.copy]) intProps.savingLevel = undefined
    this.edits.end()
  }

  private async run(store: Database): Promise<void> {
    await runPhases(this.copy, this.childLevel)
    store.onTransactionEnd((isStored) => {
      this.isStored = isStored
      this.onEnd?.(isStored)
    })
  }
}

/** Those that hooks have found. */
function takeErrors(copy: Document): void {
  for (const { intProps, schema, rowError, columnsErrors } of withDescendants(copy, ALL_LEVELS)) {
    const { original } = intProps
    original?.setError(rowError)
    for (const { name } of schema.properties) original?.setError(columnsErrors.get(name) ?? '', name)
  }
}
