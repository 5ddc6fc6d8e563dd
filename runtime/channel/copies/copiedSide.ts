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
import { ALL_LEVELS } from '../../documents/levels'
import type { DocumentSaveOptions } from '../../documents/saving/documentSaving'
import { childDocuments, withDescendants } from '../../documents/tree/childCollections'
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
    exchange: ({ sync }, isOwn) => copiesOf(sync.app).hear(isOwn),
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
    const tree = treeOf(document, options)
    const onCloud = (): Promise<boolean> => this.plugin.remoteSave(document, options)
    if (!(await this.keepsAll(tree))) return this.saveOnCloud(tree, onCloud)
    return document.isModified(options.childLevel) ? this.save([tree], false, onCloud) : true
  }

  async remoteSaveCollection(collection: Collection, options: CollectionSaveOptions): Promise<boolean> {
    const changed = [...collection].filter((document) => document.isModified(options.childLevel))
    const trees = changed.map((document) => treeOf(document, options))
    const onCloud = (): Promise<boolean> => this.plugin.remoteSaveCollection(collection, options)
    if (options.autoCommit || !(await this.keepsAll(trees.flat())))
      return this.saveOnCloud(trees.flat(), onCloud)
    return this.save(trees, true, onCloud)
  }

  remoteCall(...call: Parameters<RemoteSide['remoteCall']>): Promise<unknown> {
    return this.plugin.remoteCall(...call)
  }

  /** `onCloud`: saves them there alone. */
  private async save(
    trees: readonly (readonly Document[])[],
    isList: boolean,
    onCloud: () => Promise<boolean>,
  ): Promise<boolean> {
    try {
      const answer = await this.copies.save(trees, isList)
      const [first] = Object.values(answer?.documents ?? {})
      if (answer)
        for (const tree of trees) takeAnswer(tree, isList ? answer.documents[tree[0]!.getDNA()] : first)
      return answer?.isStored ?? true
    } catch (error) {
      // The phone may have no space left.
      if (!(error instanceof StatementError) || (await this.keepsAll(trees.flat()))) throw error
      return onCloud()
    }
  }

  /** Whoever loads them afterwards reads what he has saved. */
  private async saveOnCloud(documents: readonly Document[], save: () => Promise<boolean>): Promise<boolean> {
    await this.copies.sendWaiting(documents)
    const isStored = await save()
    const [first] = documents
    if (isStored && first && (await this.copies.keeps(first.schema.className))) await this.copies.catchUp()
    return isStored
  }

  /** Keys that the cloud counts aren't known here, and documents with the same key can't be told apart. */
  private async keepsAll(documents: readonly Document[]): Promise<boolean> {
    const names = new Set(documents.map((document) => document.getDNA()))
    if (names.size === 0 || names.size < documents.length || !documents.every(hasKeys)) return false
    for (const name of new Set(documents.map(({ schema }) => schema.className))) {
      const ofClass = documents.filter(({ schema }) => schema.className === name)
      if (!(await this.copies.keeps(name, ofClass))) return false
    }
    return true
  }
}

/** The document, and all that is below it when some of that has changed, too. */
function treeOf(document: Document, { childLevel = ALL_LEVELS }: DocumentSaveOptions): readonly Document[] {
  const all = withDescendants(document, childLevel).filter((part) => part === document || !isLost(part))
  return all.some((part) => part !== document && part.isModified(0)) ? all : [document]
}

/** New documents that were deleted again needn't be known to anybody. */
function isLost(document: Document): boolean {
  return document.inserted && document.deleted && childDocuments(document).every(isLost)
}

function takeAnswer(tree: readonly Document[], answer: unknown): void {
  // The errors of an earlier attempt no longer count.
  for (const document of tree) document.clearErrors()
  if (!answer) return
  const own = tree.flatMap((document) =>
    [...document.schema.apart].map((name) => [document, name, document.getColumn(name)] as const),
  )
  tree[0]!.loadFromJSON(answer)
  for (const [document, name, value] of own) document.assignValue(name, value, false)
}
