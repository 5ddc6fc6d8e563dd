// A list of documents of one class: what a load brings, what a document holds as its children, and what a screen shows.
// It is a data map in every other respect.
//
// A collection can show the documents of another one; see linkedMaps.ts.

import type { DataMapDefinition, MapParent } from '../dataMaps/dataMap'
import { DataMap } from '../dataMaps/dataMap'
import type { ColumnDefinition } from '../dataMaps/dataColumn'
import type { RowClass, RowValues } from '../dataMaps/dataRow'
import type { CopyOptions } from '../dataMaps/copying'
import type { LoadOptions, LoadResult } from '../dataMaps/loading/loading'
import type { FormerRows } from '../dataMaps/loading/fullLoad'
import * as listElements from '../dataMaps/shown/listElements'
import * as listPaging from '../dataMaps/shown/listPaging'
import type { ListElements } from '../dataMaps/shown/subMaps'
import type { Criteria } from '../dataMaps/searching/criteria'
import type { FindFilter, FindSetters } from '../dataMaps/searching/find'
import type { SearchHookOptions } from '../dataMaps/searching/textSearch'
import type { AddOptions } from '../dataMaps/rows/rowList'
import type { RowSet } from '../dataMaps/rowSet'
import { inTurn } from '../dataMaps/rows/rowSaving'
import type { SaveOptions } from '../dataMaps/rows/rowSaving'
import type { Database } from '../database/database'
import type { QueryObject } from '../database/query'
import type { Session } from '../session/session'
import type { CloneMap } from '../view/treeNode'
import type { View } from '../view/view'
import { allDone } from './allDone'
import * as json from './json/collectionJson'
import type { CollectionJsonOptions } from './json/collectionJson'
import * as loading from './loading/collectionLoading'
import * as saving from './saving/collectionSaving'
import type { Document } from './document'
import type { CopyFromOptions } from './tree/documentCopies'
import type { DocumentClass } from './documentClass'
import type { CollectionJson, JsonReadOptions } from './json/documentJson'
import type { SetOriginalOptions } from './changes/documentState'
import * as filters from './loading/documentFilters'
import type { Edits } from './saving/edits'
import type { DocumentFilter } from './loading/documentFilters'
import { createExtendedClass } from './extendedClass'
import { ALL_LEVELS } from './levels'
import { answeredEdits, bringTo } from './tree/broughtDocuments'
import * as linking from './tree/linkedMaps'
import * as ownership from './tree/ownership'
import type { ValidationOptions } from './saving/validation'

/**
 * Asked before a load brings a child collection along: false leaves it out. It may narrow it by filters. Only code of the cloud can
 * say that. Screens load the parents alone, and then what they want of each: `await order.lines.load()`.
 */
export type ChildChoice = (children: Collection) => boolean

export interface CollectionLoadOptions extends LoadOptions {
  added?: readonly Document[]
  /** One of `documentLists.loadTypes`. */
  loadType?: number
  /** Levels of children that come along. */
  childLevel?: number
  /**
   * Filters of texts may have operators and wildcards: ">=5", "5:10" for a range, "5;7" for alternatives, "#5" for others, "!"
   * for none, "a*". With false they are plain values.
   */
  useQBE?: boolean
  remote?: boolean
  mayBring?: ChildChoice
  /** Properties of a template that count even when they are null. */
  filterBy?: readonly string[]
  /** What documents must be like, besides the filters. */
  where?: Criteria | undefined
  /** Goes on after a page that another session has loaded; see `pageEnd` of the cloud's side. */
  after?: string | undefined
}

export interface CollectionSaveOptions extends SaveOptions {
  childLevel?: number
  /** False: the documents are saved without being validated again. */
  revalidate?: boolean
  remote?: boolean
  /** Each document is stored by itself. A failure doesn't undo the others. */
  autoCommit?: boolean
}

export interface AddDocumentOptions extends AddOptions {
  /** False: the document still belongs to its own collection, and is only shown here. */
  takeOwnership?: boolean
}

/** Documents say in their schema whether they have `optimisticLocking`. */
export type ListDefinition = Omit<DataMapDefinition, 'optimisticLocking'>

export class Collection<D extends Document = Document> extends DataMap<D> {
  declare parent: Document | undefined
  declare rowClass: DocumentClass<D> | undefined
  /** Place among the collections that the parent's schema declares. */
  index: number | undefined = undefined
  /** For a list inside the rows of another one: the property of the row whose documents are shown. */
  dataSource: string | undefined = undefined
  /** Filters that follow a value of another object. */
  DOFilters: DocumentFilter[] | undefined = undefined
  /** The collection whose documents this one shows. */
  innerCollection: Collection<D> | undefined = undefined
  /** The collections that show the documents of this one. */
  linkedDataMaps = new Set<Collection<D>>()
  /** What the user has done to the list since it went to the cloud to be saved. */
  edits: Edits | undefined = undefined
  /** What the app has asked for. Further pages, and what users sort and search, are asked for the same. */
  asked: Pick<CollectionLoadOptions, 'childLevel' | 'where'> = {}
  private ownRemote: boolean | undefined = undefined

  /** `definition`: the class of the documents, or what a screen says of its list. */
  constructor(owner: Session | View, definition?: DocumentClass<D> | ListDefinition, parent?: MapParent) {
    super(owner, undefined, parent)
    if (typeof definition === 'function') this.setRowClass(definition)
    else if (definition) this.applyDefinition(definition)
  }

  static fromJSON<D extends Document = Document>(
    session: Session,
    read: unknown,
    { contentType, ...options }: JsonReadOptions & { contentType?: DocumentClass<D> } = {},
  ): Collection<D> {
    const collection = new Collection<D>(session, contentType)
    collection.loadFromJSON(read, options)
    return collection
  }

  // --- The class of the documents ---

  /** `extraColumns`: each row has a value of its own in them, which isn't part of the document. */
  setRowClass(documentClass: DocumentClass<D>, extraColumns: readonly ColumnDefinition[] = []): void {
    if (documentClass === this.rowClass) return
    const isExtended = extraColumns.length > 0
    this.rowClass = isExtended ? createExtendedClass(documentClass, extraColumns) : documentClass
    this.schema = this.rowClass.schema
    // The rows show documents of a second collection, so that the documents keep their class.
    if (isExtended) this.setCollection(new Collection<D>(this.app, documentClass))
    this.startAutoload()
  }

  /** A collection without a class takes documents of all classes. */
  override getRowClass(): RowClass<D> {
    return (this.rowClass ?? this.app.application.classes.get('Document')) as RowClass<D>
  }

  // --- Where the documents come from ---

  /** Whether they are loaded and saved on the cloud. */
  get remote(): boolean {
    return this.ownRemote ?? this.rowClass?.isRemoteFor(this.app) ?? this.app.asksCloud
  }

  set remote(remote: boolean | undefined) {
    this.ownRemote = remote
  }

  override get query(): QueryObject | undefined {
    return this.ownQuery ?? this.collection.getLoadQuery()
  }

  override set query(query: QueryObject | undefined) {
    super.query = query
  }

  override get hasRecordsOnce(): boolean {
    return this.ownQuery === undefined
  }

  override get dataStore(): Database | undefined {
    const inherited = this.ownStore ? undefined : this.parent?.dataStore
    return inherited && this.goodDataStore(inherited) ? inherited : super.dataStore
  }

  override set dataStore(store: Database | undefined) {
    super.dataStore = store
  }

  /** The select of the class, for children with the keys of their parent. */
  getLoadQuery(): QueryObject | undefined {
    return loading.getLoadQuery(this)
  }

  /** A document with the values of the filters. */
  getDocTemplate(useQBE = true): D {
    return filters.getDocTemplate(this, useQBE) as D
  }

  /**
   * Loads only documents whose column has this value. With `property` it is the value that the object, or the current row of a
   * list, has there at the time of the load. Without a value there are none, and further calls add conditions. For what a user
   * chooses or leaves open, take `addFilter` and `clearFilters`.
   */
  addDOFilter(column: string, object: unknown, property?: string): void {
    filters.addDOFilter(this, column, object, property)
  }

  // --- Loading ---

  override async load(options: CollectionLoadOptions = {}): Promise<this> {
    const complete = loading.completeOptions(this, options)
    const children = linking.shownChildren(this)
    if (children) await linking.loadChildren(this, children, options)
    else if (loading.isLoadedByParent(this, complete)) await loading.loadThroughParent(this, complete)
    else {
      loading.warnOfMissingColumns(this, complete)
      // A collection on a screen hears of each change. Any other asks now: its parent may have another key, or the user
      // another language.
      if (!this.parentElement) this.clientRefs.refresh()
      await linking.loadForAll(this, complete, () => super.load(complete))
    }
    return this
  }

  override async fireBeforeLoad(query: QueryObject, options: CollectionLoadOptions): Promise<boolean> {
    // When a screen's hook cancels, the load goes on: only the class may stop it.
    await super.fireBeforeLoad(query, options)
    loading.addCriteria(this, query, options)
    return loading.askClass(this, options)
  }

  override async fireAfterLoad(options: CollectionLoadOptions): Promise<void> {
    if (!options.skip) await loading.completeDocuments(this, options)
    if (!options.page) {
      const { childLevel, where } = options
      this.collection.asked = { childLevel, where }
      linking.sortOthers(this)
    }
    await super.fireAfterLoad(options)
  }

  override execQuery(query: QueryObject, options: CollectionLoadOptions): Promise<LoadResult> {
    return options.remote ? loading.loadRemotely(this, options, query) : super.execQuery(query, options)
  }

  override getResultRow(result: LoadResult, index: number, store?: Database): D {
    return loading.getResultRow(this, result, index, store) as D
  }

  override findLoading(): RowSet | undefined {
    return super.findLoading() ?? linking.findLoading(this)
  }

  /** Documents that other lists show have to stay. */
  override canLoadAgain(): boolean {
    return !this.innerCollection && this.linkedDataMaps.size === 0
  }

  // --- Finding ---

  override find(filter?: FindFilter | string, update?: FindSetters | string): D[] {
    const [first] = this
    if (!this.rowClass && first) this.setRowClass(first.class as DocumentClass<D>)
    return super.find(filter, update)
  }

  override search(text: unknown): Promise<void> {
    return this.innerCollection ? this.innerCollection.search(text) : super.search(text)
  }

  override async fireOnSearch(text: string, options: SearchHookOptions): Promise<void> {
    await super.fireOnSearch(text, options)
    if (!options.skip) options.skip = await loading.searchByClass(this, text)
  }

  // --- Saving ---

  /**
   * Stores all changed documents or none. False when one of them failed: it knows why, or `onError` does. A phone sends the
   * whole list, so one document of thousands is better saved by itself.
   */
  override save(options: CollectionSaveOptions = {}): Promise<boolean> {
    // Only the cloud can tell to which transaction a caller belongs.
    const isPart = this.app.application.listSaves !== undefined && this.dataStore?.isInTransaction() === true
    // Lists that show the same documents save one after another.
    return inTurn(this.collection, () => saving.save(this, options), isPart ? 'transaction' : 'all')
  }

  async validate(options: ValidationOptions = {}): Promise<boolean> {
    // What is new below a deleted document is never stored, so it needn't be complete.
    const stored = [...this].filter(({ inserted }) => !(inserted && this.parent?.deleted))
    const answers = await allDone(stored, (document) => document.validate(options))
    return answers.every(Boolean)
  }

  // --- Documents ---

  /**
   * Adds a document as it is in the database. `insert` adds a new one. It belongs to this collection, unless it belongs to another
   * one already.
   */
  override add(row: D | RowValues, options: AddDocumentOptions = {}): D {
    return ownership.add(this, row, options) as D
  }

  override insert(row: D | RowValues = {}, options?: AddOptions): D {
    const document = super.insert(row, options)
    ownership.connectToParent(document)
    return document
  }

  /** The document lives on, and the database keeps it. */
  override remove(row: D | null = this.row): void {
    if (row) ownership.remove(this, row)
  }

  /** Whether the document is newer than the save that the cloud still works on. */
  hasComeSince({ document }: Document): boolean {
    return answeredEdits(this)?.heldBy(this).has(document) === false
  }

  findDoc(document: Document): number {
    const wanted = document.document
    return this.rows.findIndex((row) => row?.document === wanted)
  }

  purgeDeleted(): void {
    for (const document of Array.from(this)) if (document.deleted) this.remove(document)
  }

  override undoChanges(childLevel = ALL_LEVELS): void {
    for (const { document } of Array.from(this)) document.restoreOriginal(childLevel - 1)
    this.purgeDeleted()
  }

  setLoaded(childLevel: number, loaded: boolean): void {
    this.loaded = loaded
    for (const document of this) document.setLoaded(childLevel, loaded)
  }

  /** Counts the documents as unchanged. Those that belong to another collection are left alone. */
  setOriginal(options?: SetOriginalOptions): void {
    const { collection } = this
    for (const document of Array.from(this)) {
      if (this.hasComeSince(document)) continue
      if (document.deleted) {
        document.deleteFromCache()
        this.remove(document)
      } else if (document.collection === collection) document.setOriginal(options)
    }
  }

  getAllDocuments(childLevel = ALL_LEVELS): Document[] {
    return [...this].flatMap((document) => document.getAllDocuments(childLevel))
  }

  override compareRows(first: D | undefined, second: D | undefined): number {
    return first && second && first.onCompare ? first.onCompare(second) : super.compareRows(first, second)
  }

  async setSession(session: Session | undefined): Promise<void> {
    this.app = session as Session
    await Promise.all([...this].map((document) => document.setSession(session)))
  }

  // --- Showing documents of another collection ---

  /** The collection whose documents are shown: another one, or this. */
  get collection(): Collection<D> {
    return this.innerCollection ?? this
  }

  set collection(collection: Collection<D> | undefined) {
    this.setCollection(collection)
  }

  override get source(): Collection {
    return this.collection
  }

  setCollection(collection: Collection<D> | undefined): void {
    linking.setCollection(this, collection)
  }

  /** The current document; a new one is then the only one that shows. */
  get document(): D | null {
    return this.row?.document ?? null
  }

  set document(document: D | null) {
    if (document && document.document === this.row?.document) return
    if (this.innerCollection) this.setCollection(new Collection<D>(this.app, this.rowClass))
    else this.clear()
    if (document) this.add(document, { takeOwnership: false })
  }

  /** Runs for this collection and all that show its documents. */
  updateUI(update: (map: Collection<D>) => void): void {
    update(this)
    for (const linked of this.linkedDataMaps) linked.updateUI(update)
  }

  override get loaded(): boolean {
    return this.innerCollection ? this.innerCollection.loaded : super.loaded
  }

  override set loaded(loaded: boolean) {
    if (this.innerCollection) this.innerCollection.loaded = loaded
    else super.loaded = loaded
  }

  override setAside(): FormerRows {
    return linking.setAside(this)
  }

  override sort(force = false): void {
    linking.sort(this, force)
  }

  override reuseElements(): void {
    this.collection.updateUI((map) => listPaging.reuseElements(map))
  }

  override removeUnusedElements(): void {
    this.collection.updateUI((map) => listPaging.removeUnusedElements(map))
  }

  override holdElementsData(isHeld: boolean): void {
    this.updateUI((map) => listElements.holdData(map, isHeld))
  }

  override close(): void {
    this.innerCollection?.linkedDataMaps.delete(this)
    super.close()
  }

  /** The rows that stood for the other collection's documents have let go of them. */
  protected override reopen(): void {
    super.reopen()
    const { innerCollection, document } = this
    this.setCollection(undefined)
    this.setCollection(innerCollection)
    const current = this.uiRows.findIndex((row) => row?.document === document)
    if (current > 0) this.setPosition(current)
  }

  // --- JSON and copies ---

  /** For texts of any kind, which may end in a log or an answer. */
  override toJSON(): CollectionJson {
    return this.intoJSON({ skipSecrets: true })
  }

  override intoJSON(options?: CollectionJsonOptions): CollectionJson {
    return json.intoJSON(this, options)
  }

  override loadFromJSON(read: unknown, options?: JsonReadOptions): void {
    json.loadFromJSON(this, read, options)
  }

  override async copyFrom(source: DataMap, options: CopyOptions & CopyFromOptions = {}): Promise<void> {
    if (source instanceof Collection) this.copyFromCollection(source, options)
    else await super.copyFrom(source, options)
  }

  /**
   * Gives the collection the other one's documents. Where both have the same document, its own object stays, without the changes that
   * nobody has saved.
   */
  copyFromCollection(source: Collection, options?: CopyFromOptions): void {
    bringTo(this, source, options)
    // The user may have loaded the list while a save ran.
    if (source.loaded || !options?.edits) this.loaded = source.loaded
  }

  override clone(copies?: CloneMap, view?: View): Collection<D> {
    const copy = super.clone(copies, view ?? this.view) as Collection<D>
    copy.innerCollection = undefined
    copy.linkedDataMaps = new Set()
    copy.edits = undefined
    copy.searchOptions = { ...this.searchOptions }
    filters.cloneFilters(this, copy, copies)
    return copy
  }

  override cloneChildsForRow(row: D, lists?: ListElements): void {
    const isFirst = !row.subDataMaps
    super.cloneChildsForRow(row, lists)
    if (isFirst)
      for (const map of row.subDataMaps ?? []) if (map instanceof Collection) linking.showSource(map, row)
  }

  override getDebugInfo(childLevel = 0): object {
    return { ...super.getDebugInfo(childLevel), _class: 'Collection' }
  }
}
