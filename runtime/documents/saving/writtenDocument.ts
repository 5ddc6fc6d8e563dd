// A document with its children while it is being saved. A copy is written, so that hooks don't see what the user does
// meanwhile. Once everything is stored, the document takes the values of the copy. When the save fails, it stays as it
// is.

import type { Database } from '../../database/database'
import { childCollections, withDescendants } from '../tree/childCollections'
import type { Collection } from '../collection'
import type { Document } from '../document'
import { documentsOf } from '../documents'
import { Edits } from './edits'
import { ALL_LEVELS } from '../levels'
import { Refusal } from './refusal'
import { refreshRelated } from '../loading/relatedProperties'
import { runPhases } from './documentSaving'
import type { DocumentSave } from './runningSaves'
import { copyForSave } from './workingCopy'

export class WrittenDocument {
  private readonly copy: Document
  private readonly edits: Edits
  private readonly save: DocumentSave | undefined
  /** Whether the transaction was stored. Unknown until it has ended. */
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
    this.save = document.intProps.save
  }

  /**
   * `isPart`: the save is part of the caller's transaction, and the caller undoes all of it when the save fails. False
   * when it fails; the errors then tell why.
   */
  async write(isPart: boolean): Promise<boolean> {
    const { dataStore: store, app } = this.copy
    try {
      if (!store) await runPhases(this.copy, this.childLevel)
      else if (isPart) await store.transaction(() => this.run(store))
      // When this save fails, the rest of somebody else's transaction goes on, unless the caller has said otherwise.
      else await documentsOf(app.application).openSaves.run(app, store, () => this.run(store))
      return true
    } catch (thrown) {
      this.edits.end()
      takeErrors(this.copy)
      if (thrown instanceof Refusal) return false
      throw thrown
    }
  }

  /**
   * The document takes what was written. `list`: the list that is saved as a whole, and drops its deleted documents.
   */
  accept(list?: Collection): void {
    const { document, copy } = this
    const before = this.save?.stage === 'over' ? undefined : this.take()
    if (this.isStored === false) return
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

  /** Gives what is needed to undo it. */
  private take(): Document[] | undefined {
    const { document, copy, edits } = this
    this.dismiss()
    if (this.isStored === false) return undefined
    // A transaction around this save may still undo it, so the earlier state is kept.
    const before = copy.dataStore && this.isStored === undefined ? this.copyBefore() : undefined
    this.settle()
    document.copyFrom(copy, { fickle: true, edits })
    edits.putBack(true)
    for (const [each, name] of this.changed) refreshRelated(each, name)
    return before
  }

  /** The save has failed, and the document stays as it is. */
  dismiss(): void {
    this.save?.end()
    this.edits.end()
  }

  private async run(store: Database): Promise<void> {
    store.onTransactionEnd((isStored) => {
      this.isStored = isStored
      // Hooks may have left work for after the commit, which changes and saves the document again. The copy must be
      // settled by then.
      if (isStored) {
        this.settle()
        if (this.save) this.save.endEarly = () => void this.take()
      }
      this.onEnd?.(isStored)
    })
    await runPhases(this.copy, this.childLevel)
  }

  /** Copies of the document and of what its user has moved out of it since. */
  private copyBefore(): Document[] {
    // Hooks may have filled collections that the document hasn't made yet. They are made now, so that undoing the save
    // can empty them.
    for (const each of withDescendants(this.copy, ALL_LEVELS))
      for (const [, { name }] of childCollections(each)) each.intProps.original?.getColl(name)
    return [this.document, ...this.edits.listMovedAway()].map(copyForSave)
  }

  /** Counts the copy as unchanged. */
  private settle(): void {
    const { copy, childLevel } = this
    if (!copy.intProps.save) return
    copy.intProps.save = undefined
    for (const { intProps, originalValues } of withDescendants(copy, childLevel))
      for (const name of originalValues?.keys() ?? [])
        if (intProps.original) this.changed.push([intProps.original, name])
    copy.setOriginal({ childLevel })
    for (const each of withDescendants(copy, childLevel)) if (!each.intProps.original) placeNew(each)
  }
}

/** What hooks have added to the copy is about to belong to the document itself. */
function placeNew({ intProps, parent, collection }: Document): void {
  const holder = parent?.intProps.original
  const definition = holder?.schema.getCollDefinition(collection?.index ?? -1)
  if (!holder || !definition) return
  intProps.oldParent = holder
  intProps.oldCollection = holder.getColl(definition.name)
}

/** Gives the document the errors that hooks have set on the copy. */
function takeErrors(copy: Document): void {
  for (const { intProps, schema, rowError, columnsErrors } of withDescendants(copy, ALL_LEVELS)) {
    const { original } = intProps
    original?.setError(rowError)
    for (const { name } of schema.properties) original?.setError(columnsErrors.get(name) ?? '', name)
  }
}
