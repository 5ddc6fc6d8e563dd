// One record of the business: a shop, an order. It knows its class's schema, holds child collections and refers to other
// documents, and is validated and saved together with its children.
//
// A data class derives from `documentClass(schema)` and takes part through the optional `on…` members and `beforeLoad`
// and `afterLoad`. They may be async, and whoever runs them waits. Its own fields have no initialisers: what a document
// holds besides its properties would not travel between phone and cloud.
//
// A row that shows a document of another collection shares its `intProps`; see linkedMaps.ts.

import type { DataColumn } from '../dataMaps/dataColumn'
import type { DataMap } from '../dataMaps/dataMap'
import { DataRow } from '../dataMaps/dataRow'
import type { DisplayState, RowValues } from '../dataMaps/dataRow'
import type { RowSet } from '../dataMaps/rowSet'
import type { Database } from '../database/database'
import type { QueryObject } from '../database/query'
import type { Session } from '../session/session'
import { inBackground } from '../errors/inBackground'
import type { RemElem } from '../view/remElem'
import { TreeNode } from '../view/treeNode'
import * as cachedLoads from './loading/cachedLoads'
import { markAsChanged, processChange } from './changes/changeNotice'
import type { ChangeNotice } from './changes/changeNotice'
import * as children from './tree/childCollections'
import type { ChildChoice, Collection, CollectionLoadOptions } from './collection'
import type { LentStore } from './lentStores'
import type { DocumentClass, ValuesOf } from './documentClass'
import * as copies from './tree/documentCopies'
import type { ApplyOptions, CopyFromOptions } from './tree/documentCopies'
import * as json from './json/documentJson'
import type { DocumentJson, JsonOptions, JsonReadOptions } from './json/documentJson'
import * as loading from './loading/documentLoading'
import type { DocumentKey, DocumentLoadOptions } from './loading/documentLoading'
import { remoteSide } from './documentPlugin'
import type { DocUpdateOptions, RemoteCallOptions, RemoteSide } from './documentPlugin'
import { DocumentProperty } from './documentProperty'
import { DocumentSchema } from './documentSchema'
import { documentsOf } from './documents'
import { setSession } from './documentSession'
import * as state from './changes/documentState'
import type { SetOriginalOptions } from './changes/documentState'
import * as listing from './tree/documentTree'
import type { PropertyTests } from './tree/documentTree'
import * as updates from './changes/documentUpdates'
import * as dnaText from './dna'
import type { DnaOptions, ParsedDna } from './dna'
import { ALL_LEVELS } from './levels'
import * as changes from './changes/propertyChanges'
import * as collections from './tree/ownCollections'
import * as related from './loading/relatedProperties'
import { savePhisically } from './saving/documentSaving'
import type { DocumentSaveOptions, SavePhase, SaveStep } from './saving/documentSaving'
import * as saving from './saving/saveDocument'
import type { SaveState } from './saving/saveState'
import * as statements from './saving/statements'
import * as validation from './saving/validation'
import type { Validation, ValidationOptions, ValidationReason } from './saving/validation'

export interface DocumentState extends SaveState {
  parent?: Document | undefined
  collections?: Map<string, Collection>
  loaded?: boolean
  /** The document's place when it was last as the database has it. */
  oldParent?: Document | undefined
  oldCollection?: Collection | undefined
  changed?: ChangeNotice | undefined
  remote?: boolean
  /** Keeps this document alone. */
  endpoint?: RemoteSide
  syncChanges?: boolean
  dataStore?: Database | undefined
  lentStores?: LentStore[]
  /** How often `stopEvents` was called without a `startEvents` after it. */
  stopEvents?: number
  freezeEvents?: boolean
  locked?: boolean
  /** Sessions that wait until this one lets go of the document. */
  waitingSessions?: (() => void)[]
  /** The document was made to apply a change that another device has sent. */
  syncVariation?: unknown
}

export interface DocumentDisplay extends DisplayState {
  /** The document that a linked row shows. */
  document?: Document
  /** Linked rows that show this one. */
  refDocuments?: Document[]
  /** Values of columns that the showing collection has added. */
  values?: RowValues
}

export class Document extends DataRow {
  static readonly schema: DocumentSchema = new DocumentSchema({ name: 'Document' })
  /** Set by a class whose documents always, or never, live on the cloud. */
  static readonly remote?: boolean
  /** Set by a class whose save hooks don't run for what a phone receives of its copies. */
  static readonly fastDiff?: boolean

  declare intProps: DocumentState
  declare uiProps: DocumentDisplay

  // --- Hooks ---

  onInit?(): unknown
  /**
   * Called on a template that holds the filters of a load. Properties that the hook sets narrow the load; true stops
   * it.
   */
  beforeLoad?(collection: Collection, options: CollectionLoadOptions): unknown
  /** `alreadyLoaded`: the document was there before, and only its children have come. */
  afterLoad?(alreadyLoaded: boolean): unknown
  /** Finds what is wrong and says so with `setError`. */
  onValidate?(reason: ValidationReason, validation: Validation): unknown
  /**
   * Called once in each phase of a save, inside its transaction: also in "inserting" for a document that is only updated, and
   * for children that nobody has changed. `inserted`, `updated` and `deleted` tell what is done with it.
   */
  onSave?(phase: SavePhase, step: SaveStep): unknown
  /** Called whenever `inserted` changes. Nobody waits for its work. */
  onInserting?(): unknown
  onUpdating?(): unknown
  onDeleting?(): unknown
  onPropertyChanged?(property: string): unknown
  onChildAdded?(collection: Collection, child: Document): unknown
  onChildRemoved?(collection: Collection, child: Document): unknown
  /** Called once for all changes of a turn, also for those of children. */
  onChange?(): unknown
  onClear?(): unknown
  onDuplicate?(source: Document): unknown
  /**
   * Called when a document has changed elsewhere. The hook may set `skip`: the change then means nothing to this
   * document and its children.
   */
  onDocUpdate?(document: Document, options: { skip: boolean }): unknown
  /** The hook may say whom a change of the document concerns. */
  onGetTopics?(options: { topics?: unknown }): unknown
  /** The hook may replace `name`. */
  onGetName?(options: { name: string; type: unknown }): unknown
  /** Finds documents for a text. */
  onSearch?(text: string, options: object): DataMap | undefined | Promise<DataMap | undefined>
  /** Orders two documents of a collection. */
  onCompare?(other: Document): number
  /** Called on the cloud when a phone wants all documents of the class anew. */
  onResyncClient?(options: object): unknown

  constructor(owner: RowSet | Session, data?: DataRow | RowValues) {
    // The collection is only needed for its session. The document belongs to the collection once it is added.
    super(owner instanceof TreeNode ? owner.app : owner, data)
    if (this.onInit) inBackground(this.app, () => this.onInit?.())
  }

  /**
   * Loads the document with this key: a value, a list of values in the order of the keys, or a record of any
   * properties. Null also when nobody can tell now whether there is one: `findByKey` fails then.
   */
  static loadByKey<D extends Document>(
    this: DocumentClass<D>,
    session: Session,
    key: DocumentKey<D>,
    options?: DocumentLoadOptions,
  ): Promise<D | null> {
    return loading.loadByKey(this, session, key, options)
  }

  /**
   * Loads all documents that have the template's values. Texts are conditions only with `useQBE`: `loadCollection(session, {
   * day: '>=2027-03-01' }, { useQBE: true })`.
   */
  static loadCollection<D extends Document>(
    this: DocumentClass<D>,
    session: Session,
    template: Document | ValuesOf<D>,
    options?: CollectionLoadOptions,
  ): Promise<Collection<D>> {
    return loading.loadCollection(this, session, template, options)
  }

  static loadByDNA(session: Session, dna: string, options?: DnaOptions): Promise<Document> {
    return dnaText.loadByDNA(session, dna, options)
  }

  static parseDNA(dna: string): ParsedDna {
    return dnaText.parseDNA(dna)
  }

  /** A document of this class, or of the derived one that the JSON names. */
  static fromJSON<D extends Document>(
    this: DocumentClass<D>,
    session: Session,
    read: unknown,
    options?: JsonReadOptions,
  ): D {
    return json.fromJSON(this, session, read, options)
  }

  /** Runs a static method of the class on the cloud. */
  static rfc<T>(
    this: DocumentClass,
    session: Session,
    method: string,
    args: readonly unknown[] = [],
  ): Promise<T> {
    return remoteSide(session, this.schema).remoteCall(this, method, args, {}) as Promise<T>
  }

  /** Whether the session has the documents of the class elsewhere. */
  static isRemoteFor(this: DocumentClass, session: Session): boolean {
    const { keepers } = documentsOf(session.application)
    return this.remote ?? (session.asksCloud || keepers.has(this.schema.className))
  }

  get class(): DocumentClass {
    return this.constructor as DocumentClass
  }

  get schema(): DocumentSchema {
    return this.class.schema
  }

  // --- Where the document stands ---

  /** The document itself. A linked row gives the document that it shows. */
  get document(): this {
    return (this.uiProps.document?.document as this | undefined) ?? this
  }

  /** The collection that the document belongs to. */
  get collection(): Collection | undefined {
    const { uiProps, intProps } = this.document
    // The copy that a save works on is in no list, so the original answers.
    return (uiProps.datamap as Collection | undefined) ?? intProps.original?.collection
  }

  set collection(collection: Collection | undefined) {
    this.document.uiProps.datamap = collection
  }

  get parent(): Document | undefined {
    return this.intProps.parent
  }

  set parent(parent: Document | undefined) {
    this.intProps.parent = parent
  }

  // --- State ---

  /** Whether the values came from the database or were written there. */
  get loaded(): boolean {
    return this.intProps.loaded === true
  }

  set loaded(loaded: boolean) {
    this.intProps.loaded = loaded
  }

  override get inserted(): boolean {
    return this.intProps.inserted === true
  }

  /** A new document gets the defaults of its class. */
  override set inserted(inserted: boolean) {
    state.setInsertedFlag(this.document, inserted)
  }

  override get updated(): boolean {
    return super.updated
  }

  override set updated(updated: boolean) {
    state.setUpdatedFlag(this.document, updated)
  }

  override get deleted(): boolean {
    return this.intProps.deleted === true
  }

  /** The document leaves the lists at once, and the database with the next save. */
  override set deleted(deleted: boolean) {
    state.setDeletedFlag(this.document, deleted)
  }

  /** Hides this row. A linked row follows its document until it is hidden or shown itself. */
  override get hidden(): boolean {
    return this.uiProps.hidden ?? this.uiProps.document?.hidden ?? false
  }

  override set hidden(hidden: boolean) {
    state.setHidden(this, hidden)
  }

  setLoaded(childLevel = ALL_LEVELS, loaded = true): void {
    state.setLoaded(this, childLevel, loaded)
  }

  setInserted(inserted: boolean, childLevel = ALL_LEVELS): void {
    this.inserted = inserted
    if (childLevel > 0)
      for (const child of children.childDocuments(this)) child.setInserted(inserted, childLevel - 1)
  }

  setDeleted(deleted: boolean, childLevel = ALL_LEVELS): void {
    this.deleted = deleted
    if (childLevel > 0)
      for (const child of children.childDocuments(this)) child.setDeleted(deleted, childLevel - 1)
  }

  override isModified(childLevel = ALL_LEVELS): boolean {
    return state.isModified(this, childLevel)
  }

  isDeleted(): boolean {
    return this.deleted || this.parent?.isDeleted() === true
  }

  override setOriginal(options: SetOriginalOptions = {}): void {
    state.setOriginal(this, options)
  }

  override restoreOriginal(childLevel = ALL_LEVELS): void {
    state.restoreOriginal(this, childLevel)
  }

  clear(childLevel = ALL_LEVELS): void {
    state.clear(this, childLevel)
  }

  /** While events are stopped, the hooks of single changes don't run and nobody is asked for a lock. */
  stopEvents(): void {
    this.intProps.stopEvents = (this.intProps.stopEvents ?? 0) + 1
  }

  startEvents(): void {
    this.intProps.stopEvents = (this.intProps.stopEvents ?? 0) - 1
  }

  get freezeEvents(): boolean {
    const { freezeEvents, stopEvents = 0 } = this.intProps
    return freezeEvents === true || stopEvents > 0
  }

  set freezeEvents(freeze: boolean) {
    this.intProps.freezeEvents = freeze
  }

  /** The app holds the document's lock, so that nobody is asked for it. */
  get locked(): boolean {
    return this.intProps.locked === true
  }

  set locked(isLocked: boolean) {
    this.intProps.locked = isLocked
  }

  /** May refuse that the document is changed or deleted. A class that keeps locks reads who asks, and why. */
  getLock(parentLevel = ALL_LEVELS, userInfo = '', lockInfo: unknown = null): boolean {
    return state.getLock(this, parentLevel, userInfo, lockInfo)
  }

  releaseLock(parentLevel = ALL_LEVELS): boolean {
    return parentLevel <= 0 || (this.parent?.releaseLock(parentLevel - 1) ?? true)
  }

  // --- Properties ---

  override getSchema(): DocumentSchema {
    return this.class.schema
  }

  override getValueContainer(column: DataColumn): RowValues {
    return column instanceof DocumentProperty ? this.intProps.values : (this.uiProps.values ??= {})
  }

  /** The value as it is. `undefined` was never set, and a save leaves it to the database. */
  override getColumn(name: string): unknown {
    const column = this.getSchema().columns.get(name)
    return column ? this.getValueContainer(column)[name] : super.getColumn(name)
  }

  override setValue(name: string, value: unknown, convert = true, isTransient = false): void {
    changes.setValue(this, name, value, convert, isTransient)
  }

  /** Takes the values of a record or another document. They don't count as changes. */
  loadDocProp(source: DataRow | RowValues, convert = true): void {
    loading.loadDocProp(this, source, convert)
  }

  override takeValues(read: RowValues): void {
    changes.takeValues(this, read)
  }

  /** Reads the properties that come from related documents anew: those that depend on `key`, or all. */
  updateRelatedProperties(key?: string): Promise<void> {
    return related.updateRelatedProperties(this, key)
  }

  markAsChanged(): void {
    markAsChanged(this)
  }

  processChange(): Promise<void> {
    return processChange(this)
  }

  /** Runs for the document and for every row that shows it. */
  updateUI(update: (row: Document) => void): void {
    update(this)
    for (const row of this.uiProps.refDocuments ?? []) row.updateUI(update)
  }

  // --- Children ---

  getColl(name: string): Collection
  getColl(name: string, dontCreate: boolean): Collection | undefined
  getColl(name: string, dontCreate = false): Collection | undefined {
    return collections.getColl(this, name, dontCreate)
  }

  setColl(collection: string | number, value: Collection | undefined): void {
    collections.setColl(this, collection, value)
  }

  /** Gives the children the keys of their parents. */
  reconnectFK(childLevel: number): void {
    children.reconnectFK(this, childLevel)
  }

  // --- Where the document is kept ---

  /** Whether it is loaded and saved on the cloud. */
  get remote(): boolean {
    const { remote, endpoint } = this.intProps
    return remote ?? (endpoint !== undefined || this.class.isRemoteFor(this.app))
  }

  set remote(remote: boolean | undefined) {
    this.intProps.remote = remote
  }

  /** Where the document is kept when it is remote. One that is set, such as a service on the web, keeps it alone. */
  get remoteSide(): RemoteSide {
    return this.intProps.endpoint ?? remoteSide(this.app, this.schema)
  }

  set remoteSide(side: RemoteSide | undefined) {
    this.intProps.endpoint = side
  }

  /** The document's own database. Without one it is that of its collection, and at last the session's. */
  get dataStore(): Database | undefined {
    const { lentStores, dataStore } = this.intProps
    const known = lentStores?.at(-1)?.store ?? dataStore ?? this.collection?.dataStore
    if (known) return known
    const model = this.getDataModel()
    return model ? (this.app.getDefaultInstance(model) as Database | undefined) : undefined
  }

  set dataStore(store: Database | undefined) {
    if (this.goodDataStore(store)) this.intProps.dataStore = store
  }

  getDataModel(): string | undefined {
    let schema: DocumentSchema | undefined = this.schema
    while (schema && !schema.datamodel) schema = schema.baseMD
    return schema?.datamodel
  }

  /** Whether the database holds the document's data model. */
  goodDataStore(store: Database | undefined): boolean {
    const model = this.getDataModel()
    return !store || !model || store.schema.name === model
  }

  // --- Loading ---

  /** Loads the document by its keys, or else by the properties that are set. False when nothing was read. */
  load(options: DocumentLoadOptions = {}): Promise<boolean> {
    return loading.load(this, options)
  }

  reload(options: DocumentLoadOptions = {}): Promise<boolean> {
    return this.load({ ...options, reload: true })
  }

  loadChildren(childLevel: number, mayBring?: ChildChoice): Promise<boolean> {
    return loading.loadChildren(this, childLevel, mayBring)
  }

  loadChildCollection(collection: Collection, options: CollectionLoadOptions = {}): Promise<void> {
    return loading.loadChildCollection(this, collection, options)
  }

  /** Loads all documents that have the values of this one. Gives their number. */
  loadCollectionByExample(collection: Collection, options: CollectionLoadOptions = {}): Promise<number> {
    return loading.loadCollectionByExample(this, collection, options)
  }

  /** The document of that class to which this one refers. With several classes the way goes from one to the next. */
  getRelated<D extends Document>(
    classes: DocumentClass<D> | readonly [...DocumentClass[], DocumentClass<D>],
    options: DocumentLoadOptions = {},
  ): Promise<D | null> {
    const way = (typeof classes === 'function' ? [classes] : classes) as readonly DocumentClass[]
    return related.getRelated(this, way, options) as Promise<D | null>
  }

  // --- Saving ---

  /** Saves the document and its children. False when it isn't valid or couldn't be stored; its errors then tell why. */
  save(options: DocumentSaveOptions = {}): Promise<boolean> {
    return saving.save(this, options)
  }

  isSaving(childLevel: number): boolean {
    return saving.isSaving(this, childLevel)
  }

  /** Writes the document's own record, without hooks. Apps call it by this misspelt name. */
  savePhisically(): Promise<void> {
    return savePhisically(this)
  }

  /**
   * `schema`: the schema of the class, or of a class that it extends. Null when there is nothing to write to that
   * table.
   */
  override getInsertQuery(store = this.dataStore, schema = this.schema): QueryObject | null {
    return statements.getInsertQuery(this, schema, store)
  }

  override getUpdateQuery(store = this.dataStore, schema = this.schema): QueryObject | null {
    return statements.getUpdateQuery(this, schema, store)
  }

  override getDeleteQuery(store = this.dataStore, schema = this.schema): QueryObject {
    return statements.getDeleteQuery(this, schema, store)
  }

  validate(options: ValidationOptions = {}): Promise<boolean> {
    return validation.validate(this, options)
  }

  override setError(error: string | Error, property?: string): void {
    validation.setError(this, typeof error === 'string' ? error : error.message, property)
  }

  override chgProp(
    element: RemElem,
    property: string,
    value: unknown,
    isEcho = false,
  ): DataColumn | undefined {
    const column = super.chgProp(element, property, value, isEcho)
    if (column)
      inBackground(this.app, () =>
        this.document.validate({ reason: 'change', property: column.name, childLevel: 0 }),
      )
    return column
  }

  // --- Identity ---

  getDNA(): string {
    return dnaText.getDNA(this)
  }

  getPKs(): unknown[] {
    return this.schema.keys.map(({ name }) => this.getColumn(name))
  }

  deleteFromCache(): void {
    cachedLoads.deleteFromCache(this)
  }

  // --- JSON and copies ---

  /** For texts of any kind, which may end in a log or an answer. */
  override toJSON(): DocumentJson {
    return this.intoJSON({ skipSecrets: true })
  }

  override intoJSON(options: JsonOptions = {}): DocumentJson {
    return json.intoJSON(this, options)
  }

  override loadFromJSON(read: unknown, options: JsonReadOptions = {}): void {
    changes.takeOver(this, () => json.loadFromJSON(this, read, options))
  }

  copyFrom(source: Document, options: CopyFromOptions = {}): void {
    changes.takeOver(this, () => copies.copyFrom(this, source, options))
  }

  clone(childLevel = ALL_LEVELS): this {
    return copies.clone(this, childLevel) as this
  }

  /** A new document with the same values, and keys of its own. */
  duplicate(childLevel = ALL_LEVELS): this {
    return copies.duplicate(this, childLevel) as this
  }

  /** Takes the values and children of the other document as changes of this one. */
  applyChanges(changed: Document, options: ApplyOptions = {}): void {
    copies.applyChanges(this, changed, options)
  }

  setSession(session: Session | undefined): Promise<void> {
    return setSession(this, session)
  }

  // --- The cloud and other copies of the document ---

  /** Runs a method of the document on the cloud. */
  rfc<T>(method: string, args: readonly unknown[] = [], options: RemoteCallOptions = {}): Promise<T> {
    return this.remoteSide.remoteCall(this, method, args, options) as Promise<T>
  }

  notifyDocUpdate(options: DocUpdateOptions = {}): void {
    updates.notifyDocUpdate(this, options)
  }

  override handleDocUpdate(changed: Document): void {
    updates.handleDocUpdate(this, changed, () => super.handleDocUpdate(changed))
  }

  /** Whether the document serves a phone that is connected. */
  isRemoted(): boolean {
    return this.app.sync?.isServer === true
  }

  isSynchronizing(): boolean {
    return this.intProps.syncVariation !== undefined
  }

  get syncChanges(): boolean {
    return this.intProps.syncChanges !== false && (this.parent?.syncChanges ?? true)
  }

  set syncChanges(syncChanges: boolean) {
    this.intProps.syncChanges = syncChanges
  }

  // --- Names and lists ---

  /** The first text of the document, unless the class knows better. */
  getName(type?: unknown): Promise<string> {
    return listing.getName(this, type)
  }

  /** What the class finds for the text. A phone asks the cloud. */
  async search(text: string): Promise<DataMap | undefined> {
    return this.remote ? this.rfc('search', [text]) : this.onSearch?.(text, {})
  }

  getAllDocuments(childLevel = ALL_LEVELS): Document[] {
    return listing.getAllDocuments(this, childLevel)
  }

  getDocErrors(childLevel = ALL_LEVELS): string {
    return listing.getDocErrors(this, childLevel)
  }

  /** Why it isn't stored, for whoever throws that. */
  saveError(): Error {
    return this.intProps.saveError ?? new Error(this.getDocErrors())
  }

  findPropByName(name: string, tests: PropertyTests = {}): string {
    return listing.findPropByName(this, name, tests)
  }

  override getDebugInfo(childLevel = 0): object {
    return listing.getDebugInfo(this, super.getDebugInfo(), childLevel)
  }

  override close(): void {
    super.close()
    const rows = this.uiProps.document?.uiProps.refDocuments ?? []
    // Emptying a list that is closed closes its rows again.
    const index = rows.indexOf(this)
    if (index >= 0) rows.splice(index, 1)
  }
}
