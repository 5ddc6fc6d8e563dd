// Where the documents of copied classes are on a phone: in its own database, as soon as that has all of them or the cloud
// can't be reached. Code that loads and saves them notices nothing of that.

import type { Application } from '../../application/application'
import type { QueryObject } from '../../database/query'
import { StatementError } from '../../database/statementError'
import type { LoadResult } from '../../dataMaps/loading/loading'
import type { Collection, CollectionLoadOptions, CollectionSaveOptions } from '../../documents/collection'
import { hasKeys } from '../../documents/dna'
import type { Document } from '../../documents/document'
import type { RemoteSide } from '../../documents/documentPlugin'
import { documentsOf } from '../../documents/documents'
import type { DocumentSaveOptions } from '../../documents/saving/documentSaving'
import type { Session } from '../../session/session'
import { InterruptedError } from '../phone/askedCommands'
import type { SyncDO } from '../syncDO'
import { copiedClasses } from './copyKeeper'
import { PhoneCopies } from './phoneCopies'

const opened = new WeakMap<SyncDO, PhoneCopies>()

/** The copies of the phone's session, for those who tell its user of them. */
export function copiesOf({ sync }: Session): PhoneCopies {
  if (!sync) throw new Error('Copies need a channel to the cloud')
  const copies = opened.get(sync.DO) ?? new PhoneCopies(sync.DO)
  opened.set(sync.DO, copies)
  return copies
}

/**
 * Turns copies on, on the phones of an app that has classes with the service "synchronization". Must be called once they
 * are registered.
 */
export function copyToPhone(application: Application): void {
  const names = copiedClasses(application).map(({ schema }) => schema.className)
  application.copies = {
    async record({ sync }, document) {
      if (names.includes(document.schema.className)) await copiesOf(sync.app).note(document)
    },
    exchange: ({ sync }) => copiesOf(sync.app).hear(),
  }
  for (const name of names)
    documentsOf(application).keepers.set(name, (session) => new CopiedSide(session.sync!.DO))
}

class CopiedSide implements RemoteSide {
  private readonly copies: PhoneCopies

  constructor(private readonly plugin: SyncDO) {
    this.copies = copiesOf(plugin.sync.app)
  }

  async remoteLoad(
    collection: Collection,
    options: CollectionLoadOptions,
    query: QueryObject,
  ): Promise<LoadResult> {
    const { className } = collection.rowClass!.schema
    const loadHere = (): Promise<LoadResult> =>
      collection.execQuery(query, Object.assign(options, { remote: false }))
    if (await this.copies.keeps(className)) return loadHere()
    try {
      return await this.plugin.remoteLoad(collection, options)
    } catch (error) {
      if (error instanceof InterruptedError && (await this.copies.keeps(className))) return loadHere()
      throw error
    }
  }

  async remoteSave(document: Document, options: DocumentSaveOptions): Promise<boolean> {
    const changed = document.getAllDocuments(options.childLevel).filter((part) => part.isModified(0))
    // Only the cloud can store a document and its children together.
    const isAlone = changed.length === 0 || (changed.length === 1 && changed[0] === document)
    if (!isAlone || !(await this.keepsAll([document]))) return this.plugin.remoteSave(document, options)
    if (changed.length === 0) return true
    return this.save(changed, false, () => this.plugin.remoteSave(document, options))
  }

  async remoteSaveCollection(collection: Collection, options: CollectionSaveOptions): Promise<boolean> {
    const changed = collection.getAllDocuments().filter((part) => part.isModified(0))
    const isFlat = changed.every((document) => document.collection === collection)
    if (!isFlat || options.autoCommit || !(await this.keepsAll(changed)))
      return this.plugin.remoteSaveCollection(collection, options)
    return this.save(changed, true, () => this.plugin.remoteSaveCollection(collection, options))
  }

  remoteCall(...call: Parameters<RemoteSide['remoteCall']>): Promise<unknown> {
    return this.plugin.remoteCall(...call)
  }

  /** `onCloud`: saves them there alone. */
  private async save(
    changed: readonly Document[],
    isList: boolean,
    onCloud: () => Promise<boolean>,
  ): Promise<boolean> {
    try {
      const answer = await this.copies.save(changed, isList)
      const [first] = Object.values(answer?.documents ?? {})
      if (answer)
        for (const document of changed)
          takeAnswer(document, isList ? answer.documents[document.getDNA()] : first)
      return answer?.isStored ?? true
    } catch (error) {
      // The phone may have no space left.
      if (!(error instanceof StatementError) || (await this.keepsAll(changed))) throw error
      return onCloud()
    }
  }

  /** Keys that the cloud counts aren't known here. */
  private async keepsAll(documents: readonly Document[]): Promise<boolean> {
    const [first] = documents
    return (
      first !== undefined && documents.every(hasKeys) && this.copies.keeps(first.schema.className, documents)
    )
  }
}

function takeAnswer(document: Document, answer: unknown): void {
  // The errors of an earlier attempt no longer count.
  document.clearErrors()
  if (!answer) return
  const own = [...document.schema.apart].map((name) => [name, document.getColumn(name)] as const)
  document.loadFromJSON(answer)
  for (const [name, value] of own) document.assignValue(name, value, false)
}
