// Where the documents of copied classes are on a phone: in its own database, as soon as that has all of them or the cloud
// can't be reached. Code that loads and saves them notices nothing of that.

import type { Application } from '../../application/application'
import type { QueryObject } from '../../database/query'
import { StatementError } from '../../database/statementError'
import type { LoadResult } from '../../dataMaps/loading/loading'
import type { Collection, CollectionLoadOptions, CollectionSaveOptions } from '../../documents/collection'
import { Document } from '../../documents/document'
import type { RemoteSide } from '../../documents/documentPlugin'
import { documentsOf } from '../../documents/documents'
import { ALL_LEVELS } from '../../documents/levels'
import type { DocumentSaveOptions } from '../../documents/saving/documentSaving'
import { copyForSave } from '../../documents/saving/workingCopy'
import { childDocuments, withDescendants } from '../../documents/tree/childCollections'
import type { Session } from '../../session/session'
import { InterruptedError } from '../phone/askedCommands'
import { onlyReads } from '../phone/remoteCall'
import { noteFilled, prepareListSave, prepareSave } from '../phone/remoteSave'
import type { SyncDO } from '../syncDO'
import { copiedClasses, copiedModels, ofAllModels } from './copyKeeper'
import type { CopyKeeper } from './copyKeeper'
import { isOnline } from './phone/copyOwner'
import { PhoneCopies } from './phoneCopies'
import { isUnshared } from './phone/unshared'

/** Where the last page of each list has come from. */
const sources = new WeakMap<Collection, 'cloud' | 'phone'>()

/** By the names of their databases. */
const opened = new WeakMap<SyncDO, Map<string, PhoneCopies>>()

/**
 * The copies of the phone's session, for those who tell its user of them. An app whose copied classes are in several
 * databases names one.
 */
export function copiesOf({ sync, application }: Session, model = copiedModels(application)[0]): PhoneCopies {
  if (!sync || model === undefined) throw new Error('Copies need a channel to the cloud, and a copied class')
  const known = opened.get(sync.DO) ?? new Map<string, PhoneCopies>()
  opened.set(sync.DO, known)
  const copies = known.get(model) ?? new PhoneCopies(sync.DO, model)
  known.set(model, copies)
  return copies
}

/**
 * Turns copies on, on the phones of an app that has classes with the service "synchronization". Must be called once they
 * are registered. `proofOf`: what in the claim that `joinCloud` gets proves who the user is, such as the key of his login. Without
 * a network, whoever claims the same finds his copies, whatever else the claim says. Where it also chooses what he sees, such as
 * one of his shops, that belongs to the proof: `key && [key, shop]`.
 */
export function copyToPhone(application: Application, proofOf: NonNullable<CopyKeeper['proofOf']>): void {
  const classes = new Map(
    copiedClasses(application).map(({ schema }) => [schema.className, schema.datamodel!] as const),
  )
  application.copies = {
    proofOf,
    async record({ sync }, document) {
      const model = classes.get(document.schema.className)
      if (model) await copiesOf(sync.app, model).note(document)
    },
    exchange({ sync }, isOwn) {
      for (const model of copiedModels(application)) copiesOf(sync.app, model).hear(isOwn)
    },
    minimize: ({ sync }) =>
      ofAllModels(copiedModels(application), (model) => copiesOf(sync.app, model).minimizeVariations()),
  }
  for (const [name, model] of classes)
    documentsOf(application).keepers.set(name, (session) => new CopiedSide(session.sync!.DO, model))
}

class CopiedSide implements RemoteSide {
  private readonly copies: PhoneCopies

  constructor(
    private readonly plugin: SyncDO,
    model: string,
  ) {
    this.copies = copiesOf(plugin.sync.app, model)
  }

  async remoteLoad(
    collection: Collection,
    options: CollectionLoadOptions,
    query: QueryObject,
  ): Promise<LoadResult> {
    const { className } = collection.rowClass!.schema
    const loadHere = (): Promise<LoadResult> =>
      goOn(collection, 'phone', options, () =>
        collection.execQuery(query, Object.assign(options, { remote: false })),
      )
    const goesOnThere = Boolean(options.page) && sources.get(collection) === 'cloud' && isOnline(this.plugin)
    if (!goesOnThere && (await this.copies.keeps(className))) return loadHere()
    try {
      return await goOn(collection, 'cloud', options, () => this.plugin.remoteLoad(collection, options))
    } catch (error) {
      if (error instanceof InterruptedError && (await this.copies.keeps(className))) return loadHere()
      throw error
    }
  }

  async remoteSave(document: Document, options: DocumentSaveOptions): Promise<boolean> {
    // What its user does from now on is for the next save.
    const copy = copyForSave(document)
    const tree = treeOf(copy, options)
    const onCloud = prepareSave(this.plugin, document, options)
    const claim = await this.copies.claim()
    if (!(await this.copies.takes(tree))) return this.saveOnCloud(tree, onCloud)
    return copy.isModified(options.childLevel) ? this.save([tree], false, claim, onCloud) : true
  }

  async remoteSaveCollection(collection: Collection, options: CollectionSaveOptions): Promise<boolean> {
    const changed = [...collection].filter((document) => document.isModified(options.childLevel))
    const trees = changed.map((document) => treeOf(copyForSave(document), options))
    const onCloud = prepareListSave(this.plugin, collection, options)
    const documents = trees.flat()
    const claim = await this.copies.claim()
    const isOnCloud = options.autoCommit && !documents.some(isUnshared)
    if (isOnCloud || !(await this.copies.takes(documents))) return this.saveOnCloud(documents, onCloud)
    return this.save(trees, true, claim, onCloud)
  }

  async remoteCall(...call: Parameters<RemoteSide['remoteCall']>): Promise<unknown> {
    const [target, method, [text]] = call
    // The class looks for documents where it reads them.
    if (
      method === 'search' &&
      target instanceof Document &&
      (await this.copies.keeps(target.schema.className))
    )
      return target.onSearch?.(String(text), {})
    const answer = await this.plugin.remoteCall(...call)
    // Whoever loads documents afterwards reads what the operation has made of them.
    if (!onlyReads(target, method) && (await this.copies.keeps(target.schema.className)))
      await this.copies.catchUp()
    return answer
  }

  /** `copies`: the documents as they are saved. `onCloud`: saves them there alone. */
  private async save(
    copies: readonly (readonly Document[])[],
    isList: boolean,
    claim: string,
    onCloud: () => Promise<boolean>,
  ): Promise<boolean> {
    try {
      const answer = await this.copies.save(copies, isList, claim)
      const [first] = Object.values(answer?.documents ?? {})
      if (!answer) return true
      const originalsOf = (tree: readonly Document[]) => tree.map(({ intProps }) => intProps.original!)
      const fillAgain = noteFilled(copies.flatMap(originalsOf))
      for (const tree of copies)
        takeAnswer(originalsOf(tree), isList ? answer.documents[tree[0]!.getDNA()] : first)
      if (!answer.isStored) fillAgain()
      return answer.isStored
    } catch (error) {
      // The phone may have no space left.
      if (!(error instanceof StatementError) || (await this.copies.takes(copies.flat()))) throw error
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
}

/**
 * The cloud sorts texts in another way than the phone. A list that goes on at the other one looks through the records before its
 * next page, too. Otherwise some would be left out.
 */
async function goOn(
  collection: Collection,
  source: 'cloud' | 'phone',
  options: CollectionLoadOptions,
  load: () => Promise<LoadResult>,
): Promise<LoadResult> {
  const { pages } = collection
  const { page = 0, range } = options
  const isNext = page > 0 && page === pages.firstMissing
  if (isNext && range && sources.get(collection) !== source)
    options.range = { ...range, from: 0, isAnew: true }
  const loaded = await load()
  sources.set(collection, source)
  return loaded
}

/** The document, and all that is below it when some of that has changed, too. */
function treeOf(document: Document, { childLevel = ALL_LEVELS }: DocumentSaveOptions): readonly Document[] {
  const isGoing = (one: Document | undefined): boolean =>
    one !== undefined && (one.deleted || (one.inserted && one !== document && isGoing(one.parent)))
  // New documents that are deleted again, or with the one above them, needn't be known to anybody.
  const isLost = (one: Document): boolean => one.inserted && isGoing(one) && childDocuments(one).every(isLost)
  const all = withDescendants(document, childLevel).filter((one) => one === document || !isLost(one))
  return all.some((one) => one !== document && one.isModified(0)) ? all : [document]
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
