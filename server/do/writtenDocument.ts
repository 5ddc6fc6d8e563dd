// A document on its way into the database, with its children. It is written from a copy, so that its hooks don't see what
// the user does meanwhile. Once everything is stored the document becomes what was written; until then it counts as being
// saved, and when the save fails it stays as it is.

import type { Database } from '../database/database'
import { childCollections, withDescendants } from './childCollections'
import type { Collection } from './collection'
import type { Document } from './document'
import { Edits } from './edits'
import { ALL_LEVELS } from './levels'
import { Refusal } from './refusal'
import { refreshRelated } from './relatedProperties'
import { runPhases } from './documentSaving'
import { copyForSave } from './workingCopy'

export class WrittenDocument {
  private readonly copy: Document
  private readonly edits: Edits
  /** How the transaction has ended, once it has. */
  private isStored: boolean | undefined
  private onEnd: ((isStored: boolean) => void) | undefined
  /** Properties that were stored, each with its document. */
  private readonly changed: [Document, string][] = []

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
    const before = copy.dataStore && this.isStored === undefined ? this.copyBefore() : undefined
    this.settle()
    document.copyFrom(copy, { fickle: true, edits })
    edits.putBack(true)
    for (const [each, name] of this.changed) refreshRelated(each, name)
    const isDropped = list !== undefined && document.deleted && copy.deleted
    if (isDropped) list.remove(document)
    if (!before) return
    const undos = before.map((earlier) => {
      const original = earlier.intProps.original!
      return { earlier, original, since: new Edits([original], ALL_LEVELS, 'undo') }
    })
    this.onEnd = (isStored) => {
      for (const { earlier, original, since } of undos) {
        if (!isStored) original.copyFrom(earlier, { fickle: true, edits: since })
        since.putBack(false)
      }
      if (!isStored && isDropped) list.add(document)
    }
  }

  /** The document stays what it is. */
  dismiss(): void {
    this.document.intProps.savingLevel = undefined
    this.edits.end()
  }

  private async run(store: Database): Promise<void> {
    store.onTransactionEnd((isStored) => {
      this.isStored = isStored
      // What hooks have left to do after the commit may change and save their document again.
      if (isStored) this.settle()
      this.onEnd?.(isStored)
    })
    await runPhases(this.copy, this.childLevel)
  }

  /** Copies of the document and of what its user has moved out of it since. */
  private copyBefore(): Document[] {
    // What hooks have added to collections that didn't exist can only go again when they do.
    for (const each of withDescendants(this.copy, ALL_LEVELS))
      for (const [, { name }] of childCollections(each)) each.intProps.original?.getColl(name)
    return [this.document, ...this.edits.listMovedAway()].map(copyForSave)
  }

  /** The copy is as the database has it. */
  private settle(): void {
    const { copy, childLevel } = this
    if (copy.intProps.savingLevel === undefined) return
    copy.intProps.savingLevel = undefined
    for (const { intProps, originalValues } of withDescendants(copy, childLevel))
      for (const name of originalValues?.keys() ?? [])
        if (intProps.original) this.changed.push([intProps.original, name])
    copy.setOriginal({ childLevel })
    for (const each of withDescendants(copy, childLevel)) if (!each.intProps.original) placeNew(each)
  }
}

/** What hooks have added is about to belong to the document itself. */
function placeNew({ intProps, parent, collection }: Document): void {
  const holder = parent?.intProps.original
  const definition = holder?.schema.getCollDefinition(collection?.index ?? -1)
  if (!holder || !definition) return
  intProps.oldParent = holder
  intProps.oldCollection = holder.getColl(definition.name)
}

/** Those that hooks have found. */
function takeErrors(copy: Document): void {
  for (const { intProps, schema, rowError, columnsErrors } of withDescendants(copy, ALL_LEVELS)) {
    const { original } = intProps
    original?.setError(rowError)
    for (const { name } of schema.properties) original?.setError(columnsErrors.get(name) ?? '', name)
  }
}
