// A set of rows on the application side, from a query or from the app's code. It knows which of its rows are visible
// and which elements of a screen show them. Screens make their maps in `onBuild`, and say in `onBind` which elements
// show what. Code that only wants rows gets a map from `database.query`. Each concern has a module of functions beside
// this class. These modules call each other through the methods here, so that a derived class can replace a method.

import type { Database } from '../database/database'
import type { ResultTimes } from '../database/driver'
import type { QueryObject, QueryToken } from '../database/query'
import type { Session } from '../session/session'
import { inBackground } from '../application/inBackground'
import type { ElementDescription } from '../view/description'
import { asElement } from '../view/internalProperties'
import type { AnyElement } from '../view/internalProperties'
import type { BoundDataMap, RemElem } from '../view/remElem'
import { TreeNode } from '../view/treeNode'
import type { CloneMap, TreeParent } from '../view/treeNode'
import type { View } from '../view/view'
import type { NavigateEvent } from '../view/widgets/container'
import { dataMapLists } from '../values/runtime'
import * as binding from './shown/binding'
import type { ColumnLink, ElementToUpdate } from './shown/binding'
import { ClientRefs } from './loading/clientRefs'
import * as conditions from './searching/conditions'
import * as copying from './copying'
import type { CollectionOptions, CopiedCollection, CopyOptions } from './copying'
import type { SearchOptions } from './dataColumn'
import { DataChanges } from './dataChanges'
import { DataPages } from './loading/dataPages'
import { isInCluster } from './groups/dataGroup'
import type { DataGroup, GroupCluster } from './groups/dataGroup'
import type { DataRow, RowClass, RowValues } from './dataRow'
import type { GroupElement } from './groups/groupElements'
import { DataSchema } from './dataSchema'
import type { SchemaDefinition } from './dataSchema'
import * as filters from './searching/filters'
import type { Filter, FilterValue } from './searching/filters'
import * as finding from './searching/find'
import type { FindFilter, FindSetters } from './searching/find'
import * as listElements from './shown/listElements'
import type { DataOperation, OutputElement } from './shown/listElements'
import * as listPaging from './shown/listPaging'
import * as loading from './loading/loading'
import type { LoadOptions, LoadResult, PagingMode } from './loading/loading'
import * as mapJson from './mapJson'
import type { MapJsonOptions } from './mapJson'
import * as pageLoading from './loading/pageLoading'
import * as position from './position'
import * as rowList from './rows/rowList'
import type { AddOptions } from './rows/rowList'
import type { CachedElement } from './shown/rowElement'
import { createRowClass } from './rows/rowClass'
import { RowGroups } from './groups/rowGroups'
import { RowMaps } from './rows/rowMaps'
import { RowUpdates } from './shown/rowUpdates'
import { RunningHooks } from './loading/runningHooks'
import * as saving from './rows/rowSaving'
import type { SaveOptions, SaveTurns } from './rows/rowSaving'
import * as sorting from './searching/sorting'
import type { GivenCriteria, SortCriteria, SortCriterion } from './searching/sorting'
import * as subMaps from './shown/subMaps'

declare module '../database/database' {
  interface ResultMap extends DataMap {}
}

export type MapParent = TreeParent | DataMap

/** What a screen says of its map. Each entry sets the property with its name. */
export interface DataMapDefinition {
  /** Design id. */
  id?: string
  name?: string
  query?: QueryObject
  schema?: SchemaDefinition | DataSchema
  orderBy?: GivenCriteria
  groupBy?: GivenCriteria
  expandedGroupLevels?: number
  /** How many rows the list shows at first, and how many each further page adds; 0 for all. */
  pageSize?: number
  /** How many rows one query brings when the map loads page by page. */
  dataPageSize?: number
  dataPagingMode?: PagingMode
  dataPagingPreCount?: boolean
  maxRows?: number
  /** The map loads as soon as its list is visible, and again when a value that its query refers to changes. */
  autoLoad?: boolean
  /** The list stands again inside each of its own rows. */
  recursive?: boolean
  optimisticLocking?: boolean
  searchOptions?: SearchOptions
}

/** What the map keeps for one column. */
export interface ColumnData {
  filters: Filter[]
  elements: ColumnLink[]
  /** The entry of the query's select list that gives the column, once somebody has asked for it. */
  selectToken?: QueryToken | undefined
}

export interface MapErrorInfo {
  /** One of `dataMapLists.errorSources`. */
  source: 'load' | 'save' | 'validation'
  row?: DataRow
  column?: string
}

export class DataMap<R extends DataRow = DataRow> extends TreeNode implements BoundDataMap {
  /**
   * All rows in the order in which they were loaded. Rows of pages that aren't loaded yet are missing; going through
   * the map leaves them out.
   */
  rows: (R | undefined)[] = []
  /** The rows that are neither hidden nor deleted, in the order of the list. */
  uiRows: (R | undefined)[] = []

  app: Session
  view: View | undefined
  parentElement: MapParent | undefined
  /** The maps inside this one. Each row gets its own copies of them. */
  elements: TreeNode[] = []
  /** The row that a sub-map's copy belongs to. */
  parent: DataRow | undefined = undefined
  /** The map that this one was copied from. */
  templateDataMap: DataMap | undefined = undefined
  /** What "this" means in the references of the query. Without a value it is the map. */
  this: object | undefined = undefined

  /** The visible rows still have the order of the load. */
  isInLoadOrder = true

  /**
   * The screen or row that showed the map has gone, and other maps may use its elements. What still arrives isn't
   * shown.
   */
  isClosed = false
  /** A full load is running. */
  loadingData = false
  /** The last saves. The next ones wait for them. */
  lastSaves: Record<SaveTurns, Promise<unknown>> = { all: Promise.resolve(), transaction: Promise.resolve() }
  /** The ends of the parts of transactions that have saved this map. */
  readonly openParts = new Set<Promise<void>>()
  /** A load waits until the list can be seen. */
  needReload = false
  autoLoad = false
  recursive = false
  maxRows = 0
  dataPagingMode: PagingMode = dataMapLists.dataPagingModes.none
  dataPageSize = 100
  /** Counts all rows with each full load, so that the list knows its length. */
  dataPagingPreCount = false
  elapsedTimes: ResultTimes | undefined = undefined
  /** The rows are only part of a larger result. */
  partial: boolean | undefined = undefined
  /** Updates and deletes don't reach a record that somebody else has changed meanwhile. */
  optimisticLocking = false
  searchOptions: SearchOptions = { likeType: dataMapLists.likeTypes.startsWith }

  columnsData = new Map<string, ColumnData>()
  rowClass: RowClass<R> | undefined = undefined
  /** Somebody watches the current row. */
  observed = false
  oldRow: R | undefined = undefined

  listBox: RemElem | undefined = undefined
  /** The element that follows the template in its list. Rows are placed before it. */
  templateSiblingID: string | undefined = undefined
  outputElements: OutputElement[] = []
  /** The element that holds the headers and footers of groups. */
  headerBox: RemElem | undefined = undefined
  footerBox: RemElem | undefined = undefined
  /** Groups from this level on are collapsed at first. The outermost groups have level 0. */
  expandedGroupLevels = Infinity
  /** For each column, spans of values that form one group each. */
  groupClusters: Readonly<Record<string, readonly GroupCluster[]>> | undefined = undefined
  /** Elements whose rows have gone. New rows take them. */
  uiRecycleBin: CachedElement[] = []

  readonly pages = new DataPages()
  readonly rowMaps = new RowMaps()
  readonly rowGroups = new RowGroups(this)
  readonly rowUpdates = new RowUpdates(this)
  readonly dataChanges = new DataChanges(this)
  readonly hooks = new RunningHooks()
  readonly clientRefs = new ClientRefs(this)

  protected ownQuery: QueryObject | undefined = undefined
  protected ownStore: Database | undefined = undefined
  private ownSchema: DataSchema | undefined = undefined
  private ownTemplate: RemElem | undefined = undefined
  private header: RemElem | undefined = undefined
  private footer: RemElem | undefined = undefined
  private ownPosition: number | null = null
  private shownPageSize = 0
  private shownRows = 0
  private isUpsert = false
  private isLoaded = false
  private order: SortCriteria | null = null
  private grouping: SortCriteria | null = null

  // --- Hooks. They may be async; the map waits for those of loads and saves, which so can't wait for another one ---

  /** Declares the template, the boxes and the links to columns, once the screen's design is complete. */
  onBind?(): void
  /** Called before a load, with a copy of the query that may be changed. True: no query runs. */
  beforeLoad?(query: QueryObject): unknown
  /** Called when the rows have come. `options.skip`: no query has run. */
  afterLoad?(options: LoadOptions): unknown
  beforeSave?(): unknown
  afterSave?(): unknown
  /** True: the row counts as saved, and no statement runs. */
  beforeInsert?(row: R): unknown
  beforeUpdate?(row: R): unknown
  beforeDelete?(row: R): unknown
  afterInsert?(row: R): unknown
  afterUpdate?(row: R): unknown
  afterDelete?(row: R): unknown
  /** Called when rows or values have changed, once for all changes of a turn. */
  onDataChange?(): unknown
  /** False refuses the change. */
  onPositionChange?(position: number | null, newPosition: number | null): unknown
  /** The user has changed a value in an element. */
  onValueChange?(row: R, column: string, oldValue: unknown, newValue: unknown): unknown
  /** A load or save has failed, or a row was marked with an error. */
  onError?(error: Error, info: MapErrorInfo): unknown
  /** Called when the list wants more rows. `increment` may be changed. */
  onNextPage?(page: { limit: number; increment: number }): unknown
  /** Called before a row is shown in its element, which the hook may adjust. An asynchronous hook isn't waited for. */
  onRowComposition?(row: R, element: AnyElement): unknown
  /** Called when the header or footer of a group has the values of its first row. The hook may adjust it. */
  onHeaderComposition?(group: DataGroup, element: RemElem): unknown
  onFooterComposition?(group: DataGroup, element: RemElem): unknown
  /** Called when all rows are on the screen with their latest values. */
  afterUpdatingView?(): unknown

  /** `owner`: the screen. A map outside a screen gets the session. */
  constructor(owner: Session | View, definition?: DataMapDefinition, parent?: MapParent) {
    super()
    if (owner instanceof TreeNode) {
      this.view = owner
      this.app = owner.app
      this.parentElement = parent ?? owner
    } else this.app = owner
    if (definition) this.applyDefinition(definition)
  }

  /** Applies what a screen says of the map, and registers it in the session. */
  applyDefinition({ id, ...definition }: DataMapDefinition): void {
    Object.assign(this, definition)
    if (id) this.pid = id
    this.register()
  }

  /** Gives the map a new id, under which the session knows it. */
  register(): void {
    this.id = this.app.generateCounter()
    this.app.eleMap.set(this.id, this)
  }

  /** Adds a sub-map. */
  addPart<N extends TreeNode>(part: N): N {
    this.elements.push(part)
    return part
  }

  override bindData(): void {
    // Maps inside find their template in that of this map.
    this.onBind?.()
    for (const child of this.elements) child.bindData?.()
  }

  // --- Data model ---

  get query(): QueryObject | undefined {
    return this.ownQuery
  }

  set query(query: QueryObject | undefined) {
    this.ownQuery = query
    for (const data of this.columnsData.values()) delete data.selectToken
    this.clientRefs.refresh()
    if (query && this.dataStore) this.startAutoload()
  }

  /** Sets the query without starting anything. */
  replaceQuery(query: QueryObject | undefined): void {
    this.ownQuery = query
  }

  getDataModel(): string | undefined {
    return this.query?.dm
  }

  get dataStore(): Database | undefined {
    const model = this.getDataModel()
    return this.ownStore ?? (model ? (this.app.getDefaultInstance(model) as Database | undefined) : undefined)
  }

  set dataStore(store: Database | undefined) {
    if (this.goodDataStore(store)) this.ownStore = store
  }

  /** Whether the database holds the map's data model. */
  goodDataStore(store: Database | undefined): boolean {
    const model = this.getDataModel()
    return !store || !model || store.schema.name === model
  }

  get schema(): DataSchema | undefined {
    return this.ownSchema
  }

  set schema(schema: DataSchema | SchemaDefinition | undefined) {
    this.ownSchema = schema instanceof DataSchema || !schema ? schema : new DataSchema(schema)
    const names = this.ownSchema?.columns.keys() ?? []
    this.columnsData = new Map([...names].map((name) => [name, { filters: [], elements: [] }]))
    sorting.nameColumns(this, this.order, 'orderBy')
    sorting.nameColumns(this, this.grouping, 'groupBy')
  }

  /** The entry of the query's select list that gives the column. */
  getSelectToken(column: string): QueryToken | null {
    const data = this.columnsData.get(column)
    if (!data) return null
    data.selectToken ??= this.schema?.columns.get(column)?.getSelectToken(this.query)
    return data.selectToken ?? null
  }

  /** The given names that are columns. */
  selectColumns(names: readonly string[]): string[] {
    return names.filter((name) => this.schema?.columns.has(name))
  }

  // --- Rows ---

  /** The rows that are loaded, in their order. */
  *[Symbol.iterator](): IterableIterator<R> {
    for (const row of this.rows) if (row) yield row
  }

  /** The number of visible rows. It includes those that are known to exist but aren't loaded yet. */
  get count(): number {
    return this.uiRows.length
  }

  get length(): number {
    return this.rows.length
  }

  /** The current row. */
  get row(): R | null {
    return this.position === null ? null : (this.uiRows[this.position] ?? null)
  }

  getRowClass(): RowClass<R> {
    return (this.rowClass ??= this.createRowClass())
  }

  createRowClass(): RowClass<R> {
    return createRowClass(this) as RowClass<R>
  }

  /** Makes a row for this map without adding it. */
  createRow(data?: R | RowValues): R {
    const RowOfMap = this.getRowClass()
    return data instanceof RowOfMap ? data : new RowOfMap(this, data)
  }

  /** Adds a row as it is in the database. */
  add(row: R | RowValues, options?: AddOptions): R {
    return rowList.add(this, row, options) as R
  }

  /** Adds a new row, which the next save inserts. */
  insert(row: R | RowValues = {}, options?: AddOptions): R {
    return rowList.insert(this, row, options) as R
  }

  /** Hides the row at once. The next save deletes it from the database. */
  delete(row: R | null = this.row): void {
    if (row) row.deleted = true
  }

  /** Removes the row from the map only. The database keeps it. */
  remove(row: R | null = this.row): void {
    if (row) rowList.remove(this, row)
  }

  updateElementsVisibleRow(row: R, options?: AddOptions): void {
    rowList.showRow(this, row, options)
  }

  updateElementsInvisibleRow(row: R): void {
    rowList.unshowRow(this, row)
  }

  isModified(): boolean {
    return [...this].some((row) => row.isModified())
  }

  get modified(): boolean {
    return this.isModified()
  }

  set modified(modified: boolean) {
    if (!modified) this.undoChanges()
  }

  undoChanges(): void {
    for (const row of Array.from(this)) row.restoreOriginal()
  }

  /** Whether an insert replaces a record with the same key, where the database can do that. */
  get upsert(): boolean {
    return this.isUpsert
  }

  set upsert(upsert: boolean) {
    if (!upsert) return
    this.isUpsert = true
    for (const row of this) row.inserted = true
  }

  // --- Position ---

  /** The place of the current row among the visible ones. */
  get position(): number | null {
    return this.ownPosition
  }

  set position(value: number | string | null | undefined) {
    this.setPosition(value)
  }

  /** Without a value it checks the present position again. */
  setPosition(value?: number | string | null): void {
    position.setPosition(this, value === undefined ? this.ownPosition : value)
  }

  /** Only stores the position. `setPosition` does everything else. */
  storePosition(value: number | null): void {
    this.ownPosition = value
  }

  checkChangeRow(): void {
    position.checkChangeRow(this)
  }

  onNavigate(event: NavigateEvent): void {
    position.navigate(this, event)
  }

  // --- Errors and notices ---

  /** Marks a column of the row, or without one the whole row; an empty text clears the mark. */
  setError(text: string, column?: string, row: R | null = this.row): void {
    row?.setError(text, column)
  }

  clearErrors(): void {
    for (const row of this) row.clearErrors()
  }

  hasErrors(): boolean {
    return [...this].some((row) => row.hasErrors())
  }

  /** Gives the error to the app's hook. Without one it goes to the debug trace. */
  fireOnError(error: Error, info: MapErrorInfo): void {
    if (this.onError) inBackground(this.app, () => this.onError?.(error, info))
    else if (info.source !== 'validation') this.app.dttobj.addException(this.pid ?? '', error)
  }

  fireOnValueChange(row: DataRow, column: string, oldValue: unknown, newValue: unknown): void {
    if (this.onValueChange)
      inBackground(this.app, () => this.onValueChange?.(row as R, column, oldValue, newValue))
  }

  fireOnDataChange(): void {
    this.dataChanges.note()
  }

  /** Tells the map's observers that a property has another value. */
  notify(name: string, oldValue: unknown): void {
    if (this.observed) this.app.application.observer.getNotifier(this).notify({ name, oldValue })
  }

  // --- Loading ---

  /** The object from which the rows come. */
  get source(): object {
    return this
  }

  /** Whether the last load has brought its rows. */
  get loaded(): boolean {
    return this.isLoaded
  }

  set loaded(loaded: boolean) {
    this.isLoaded = loaded
  }

  /**
   * Loads the rows, unless they are there already. `page`: loads only one data page. A failure goes to `onError`, and
   * also rejects the promise.
   */
  async load(options: LoadOptions = {}): Promise<this> {
    await loading.load(this, options)
    return this
  }

  reload(options: LoadOptions = {}): Promise<this> {
    return this.load({ ...options, reload: true })
  }

  clear(): void {
    loading.clear(this)
  }

  startAutoload(): void {
    loading.startAutoload(this)
  }

  /** Runs a waiting load as soon as somebody can see the rows. */
  refreshData(): void {
    loading.refreshData(this)
  }

  /** True: no query is to run. */
  async fireBeforeLoad(query: QueryObject, _options: LoadOptions): Promise<boolean> {
    return (await this.beforeLoad?.(query)) === true
  }

  async fireAfterLoad(options: LoadOptions): Promise<void> {
    if (options.clientSort) this.sort()
    await this.afterLoad?.(options)
  }

  execQuery(query: QueryObject, options: LoadOptions): Promise<LoadResult> {
    return pageLoading.execQuery(this, query, options)
  }

  getResultCount(result: LoadResult): number {
    return loading.getResultCount(result)
  }

  /** One row of the result: the values of the schema's columns, or a finished row. */
  getResultRow(result: LoadResult, index: number, store?: Database): R | RowValues {
    return loading.getResultRow(this, result, index, store) as R | RowValues
  }

  checkSchema(result: LoadResult, store?: Database): void {
    loading.checkSchema(this, result, store)
  }

  calcRowCount(query: QueryObject, store?: Database): Promise<number> {
    return pageLoading.calcRowCount(this, query, store)
  }

  // --- Data pages ---

  isPageLoaded(page: number): boolean {
    return pageLoading.isPageLoaded(this, page)
  }

  /** Gives the number of rows that have come with the page. 0 when the page is there already. */
  loadPage(page: number): Promise<number> {
    return pageLoading.loadPage(this, page)
  }

  async loadPages(first: number, last: number): Promise<void> {
    for (let page = first; page <= last; page++) await this.loadPage(page)
  }

  loadNextPage(): Promise<number> {
    return pageLoading.loadNextPage(this)
  }

  /** The row at that index of `rows`, whose page is loaded first where needed. */
  getRow(index: number): Promise<R | undefined> {
    return pageLoading.getRow(this, index) as Promise<R | undefined>
  }

  // --- Saving ---

  /** Writes the changed rows one by one. False when one of them has failed: `onError` gets the reason. */
  save(options: SaveOptions = {}): Promise<boolean> {
    return saving.saveInTurn(this, options)
  }

  // --- Filters ---

  /**
   * Narrows the following loads to rows whose column fits. `or`: rows that fit any of these filters are enough. `qbe`:
   * false for a value without operators. Gives nothing for an unknown column.
   */
  addFilter(column: string, value: FilterValue, or?: boolean, qbe?: boolean): Filter | undefined {
    return filters.addFilter(this, column, value, or, qbe)
  }

  clearFilters(column?: string): void {
    filters.clearFilters(this, column)
  }

  getAllFilterConditions(column: string, or: boolean, store?: Database): QueryToken[] {
    return filters.getAllFilterConditions(this, column, or, store)
  }

  createCondition(column: string, filter: Filter, store?: Database): QueryToken | null {
    return conditions.createCondition(this, column, filter, store)
  }

  applyFilters(query: QueryObject, store?: Database): void {
    filters.applyFilters(this, query, store)
  }

  /** Adds a condition written in SQL. `queryIndex`: the query within a union. */
  filterBy(condition: string, queryIndex = 0): void {
    filters.filterBy(this, condition, queryIndex)
  }

  // --- Order ---

  /** "Nome, Prezzo desc", or a list of such items. */
  get orderBy(): GivenCriteria | null {
    return this.order?.given ?? null
  }

  set orderBy(criteria: GivenCriteria | null | undefined) {
    this.order = sorting.parseOrderCriteria(this, criteria, 'orderBy')
    this.sort()
  }

  /**
   * Sorts by these columns before `orderBy`. All rows with the same value form a group; each column makes another
   * level.
   */
  get groupBy(): GivenCriteria | null {
    return this.grouping?.given ?? null
  }

  set groupBy(criteria: GivenCriteria | null | undefined) {
    this.grouping = sorting.parseOrderCriteria(this, criteria, 'groupBy')
    this.sort(true)
  }

  get groupColumns(): readonly SortCriterion[] {
    return this.grouping?.list ?? []
  }

  /** The outermost groups. */
  get groups(): readonly DataGroup[] {
    return this.rowGroups.top
  }

  setGroupClusters(clusters: DataMap['groupClusters']): void {
    this.groupClusters = clusters
    this.sort(true)
  }

  findGroupCluster(row: DataRow, column: string): GroupCluster | undefined {
    return this.groupClusters?.[column]?.find((cluster) => isInCluster(row.getColumn(column), cluster))
  }

  get sortBy(): readonly SortCriterion[] {
    return [...this.groupColumns, ...(this.order?.list ?? [])]
  }

  /** The order for the database. Empty when the database can't sort by all of the columns. */
  getSortConditions(sortBy = this.sortBy): QueryToken[] {
    return sorting.getSortConditions(this, sortBy)
  }

  sort(force = false): void {
    sorting.sort(this, force)
  }

  compareRows(first: R | undefined, second: R | undefined): number {
    return sorting.compareRows(this, first, second)
  }

  findRowPosition(row: R): number {
    return sorting.findRowPosition(this, row)
  }

  // --- Finding rows that are loaded ---

  /** "Nome like '%abc%'", or a record of values by column; `update` sets values on the rows. */
  find(filter?: FindFilter | string, update?: FindSetters | string): R[] {
    return finding.find(this, filter, update) as R[]
  }

  /** Makes later searches by exactly these columns fast. */
  prepareRowMap(columns: string | readonly string[]): void {
    this.rowMaps.prepare(columns, this)
  }

  deleteRowMap(columns: string | readonly string[]): void {
    this.rowMaps.delete(columns)
  }

  // --- Elements of the screen ---

  /** The element of which each row gets a copy. Its parent becomes the list. */
  get template(): RemElem | undefined {
    return this.ownTemplate
  }

  set template(template: AnyElement | undefined) {
    this.ownTemplate = template && asElement(template)
    if (this.ownTemplate) binding.takeTemplate(this, this.ownTemplate)
  }

  /**
   * The element of which each group gets a copy. It stands before the rows, or around them if it holds their template.
   */
  get headerTemplate(): RemElem | undefined {
    return this.header
  }

  set headerTemplate(template: AnyElement | undefined) {
    this.header = template && asElement(template)
    if (this.header) this.headerBox = binding.takeGroupTemplate(this, this.header)
  }

  /** The element of which each group gets a copy after its rows. */
  get footerTemplate(): RemElem | undefined {
    return this.footer
  }

  set footerTemplate(template: AnyElement | undefined) {
    this.footer = template && asElement(template)
    if (this.footer) this.footerBox = binding.takeGroupTemplate(this, this.footer)
  }

  setListBox(box: AnyElement): void {
    binding.setListBox(this, asElement(box))
  }

  /**
   * Makes the element show the column. `property`: where, for example "style.color"; without it the element's class
   * decides.
   */
  linkElementToColumn(column: string, element: AnyElement, property?: string): void {
    binding.linkElementToColumn(this, column, asElement(element), property)
  }

  getElementsToUpdateForRow(column: string, row?: DataRow | null): ElementToUpdate[] {
    return binding.getElementsToUpdateForRow(this, column, row ?? null)
  }

  getElementsToUpdateForGroup(column: string, group: DataGroup, key: GroupElement): ElementToUpdate[] {
    return binding.getElementsToUpdateForGroup(this, column, group, key)
  }

  override applyDefaults(description: ElementDescription): void {
    binding.applyDefaults(this, description)
  }

  /** Shows the latest values of every visible row. */
  updateElements(): void {
    for (const row of this.uiRows) row?.updateElement()
  }

  // --- Elements that show all rows by themselves, such as selects ---

  attachElement(element: AnyElement, property = 'data', columns?: readonly string[]): void {
    listElements.attachElement(this, asElement(element), property, columns)
  }

  /** Sends all rows to the attached element of that id, or to all attached elements. */
  initElement(id?: string): void {
    listElements.initElement(this, id)
  }

  addElementsData(row: DataRow): void {
    listElements.addElementsData(this, row)
  }

  removeElementsData(row: DataRow): void {
    listElements.removeElementsData(this, row)
  }

  updateElementsData(row: DataRow): void {
    listElements.updateElementsData(this, row)
  }

  /** The user has deleted, inserted or changed rows in such an element. */
  chgData(operation: unknown): void {
    listElements.changeData(this, operation as DataOperation)
  }

  // --- Paging of the list: only the first rows have elements ---

  get pageSize(): number {
    return this.shownPageSize
  }

  set pageSize(size: number) {
    this.shownPageSize = Math.max(0, size)
    if (this.pageLimit < this.shownPageSize) this.pageLimit = this.shownPageSize
  }

  /** How many visible rows have elements, counted from the first. */
  get pageLimit(): number {
    return this.shownRows
  }

  set pageLimit(limit: number) {
    const old = this.shownRows
    this.shownRows = Math.max(limit, this.shownPageSize)
    listPaging.showRows(this, old)
  }

  updatePageLimit(): void {
    listPaging.updatePageLimit(this)
  }

  fitPageLimit(group?: DataGroup): void {
    listPaging.fitPageLimit(this, group)
  }

  takeCachedElement(row: DataRow): CachedElement | undefined {
    return listPaging.takeCachedElement(this, row)
  }

  updateMoreRows(): void {
    listPaging.updateMoreRows(this)
  }

  /** The user has scrolled near the end of the list. */
  nextPage(): Promise<void> {
    return listPaging.nextPage(this)
  }

  /** Keeps the elements of the rows. The rows that a load or sort brings take them. */
  reuseElements(): void {
    listPaging.reuseElements(this)
  }

  removeUnusedElements(): void {
    listPaging.removeUnusedElements(this)
  }

  // --- JSON and copies ---

  /** The form that `loadFromJSON` reads. Collections have another one. */
  toJSON(): unknown {
    return this.intoJSON({ skipMetaInfo: false, rowAsArray: true, asString: false })
  }

  intoJSON(options: MapJsonOptions = {}): unknown {
    return mapJson.intoJSON(this, options)
  }

  loadFromJSON(json: unknown): void {
    mapJson.loadFromJSON(this, json)
  }

  /** A map with the same definition and without rows, for a copy of the elements around it. */
  override clone(map?: CloneMap, view = this.view): DataMap<R> {
    return subMaps.cloneMap(this, map, view) as DataMap<R>
  }

  /** Gives a row its own copies of the maps inside this one, once it has an element. */
  cloneChildsForRow(row: R): void {
    subMaps.cloneChildsForRow(this, row)
  }

  copyFrom(source: DataMap, options: CopyOptions = {}): Promise<void> {
    return copying.copyFrom(this, source, options)
  }

  /** Writes the current values of the app into the query, where it refers to them. */
  resolveClientRefs(query: QueryObject): void {
    this.clientRefs.resolve(query)
  }

  /** A collection of documents made from the rows. */
  toCollection(documentClass: object, options: CollectionOptions = {}): Promise<CopiedCollection> {
    return copying.toCollection(this, documentClass, options)
  }

  /** The development environment changes the map of a running app. */
  chgProp({ name, value }: { name: string; value: unknown }): void {
    Reflect.set(this, name.replace(/^cst_/, ''), value)
  }

  // --- The tree of the screen ---

  get parentDatamap(): DataMap | undefined {
    return this.parentElement instanceof DataMap ? this.parentElement : undefined
  }

  override setParent(view: View, parent: MapParent): void {
    this.view = view
    this.parentElement = parent
    for (const child of this.elements) if (child instanceof DataMap) child.setParent(view, this)
  }

  /** The screen is on the page now. Elements that show all rows get them. */
  override setIsOpen(isOpen: boolean): void {
    if (isOpen) this.initElement()
  }

  override handleDocUpdate(document: object): void {
    for (const row of this) row.handleDocUpdate(document)
  }

  override close(): void {
    this.isClosed = true
    this.rowUpdates.clear()
    for (const row of this) row.close()
    for (const child of this.elements) child.closeWithParent()
    this.clientRefs.detach()
    this.app.eleMap.delete(this.id)
    this.app.application.observer.deleteObservers(this)
  }

  override getDebugInfo(childLevel = 0): object {
    return mapJson.getDebugInfo(this, childLevel)
  }
}
