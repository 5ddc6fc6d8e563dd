// Rows and their source: a query and its database, the columns, filters and order; how rows are loaded, found, changed
// and saved. `DataMap` adds the lists and forms that show them. Each longer concern is a module of functions in the
// folders beside this file. These modules call each other through the methods here, so that a derived class can replace
// a method.

import type { Database } from '../database/database'
import type { ResultTimes } from '../database/driver'
import type { QueryObject, QueryToken } from '../database/query'
import type { Session } from '../session/session'
import { inBackground } from '../errors/inBackground'
import { TreeNode } from '../view/treeNode'
import { dataMapLists } from '../values/runtime'
import type { ColumnLink } from './shown/binding'
import type { ClientRefs } from './loading/clientRefs'
import * as conditions from './searching/conditions'
import * as copying from './copying'
import type { CollectionOptions, CopiedCollection, CopyOptions } from './copying'
import type { SearchOptions } from './dataColumn'
import { DataPages } from './loading/dataPages'
import { isInCluster } from './groups/dataGroup'
import type { GroupCluster } from './groups/dataGroup'
import type { DataMap } from './dataMap'
import type { DataRow, RowClass, RowValues } from './dataRow'
import { DataSchema } from './dataSchema'
import type { SchemaDefinition } from './dataSchema'
import * as filters from './searching/filters'
import type { Filter, FilterValue } from './searching/filters'
import * as finding from './searching/find'
import type { FindFilter, FindSetters } from './searching/find'
import * as loading from './loading/loading'
import type { LoadOptions, LoadResult, PagingMode } from './loading/loading'
import type { FormerRows, FullLoad } from './loading/fullLoad'
import * as loadQuery from './loading/loadQuery'
import { OwnChanges } from './loading/ownChanges'
import * as mapJson from './mapJson'
import type { CsvOptions } from './mapCsv'
import type { MapJsonOptions } from './mapJson'
import * as pageLoading from './loading/pageLoading'
import * as rowList from './rows/rowList'
import type { AddOptions } from './rows/rowList'
import { createRowClass } from './rows/rowClass'
import { RowMaps } from './rows/rowMaps'
import { RunningHooks } from './loading/runningHooks'
import * as saving from './rows/rowSaving'
import type { SaveOptions, SaveTurns } from './rows/rowSaving'
import * as sorting from './searching/sorting'
import type { GivenCriteria, SortCriteria, SortCriterion } from './searching/sorting'
import type { Searched } from './searching/textSearch'

/** What is kept for one column. */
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

export abstract class RowSet<R extends DataRow = DataRow> extends TreeNode {
  /**
   * All rows in the order in which they were loaded, with those that the next save deletes. Rows of pages that aren't
   * loaded yet are missing; going through them leaves them out. `position` counts in `uiRows`.
   */
  rows: (R | undefined)[] = []
  /** The rows that are neither hidden nor deleted, in the order of the list. */
  uiRows: (R | undefined)[] = []
  /** The visible rows still have the order of the load. */
  isInLoadOrder = true

  app: Session
  /** What "this" means in the references of the query. Without a value it is the map. */
  this: object | undefined = undefined

  columnsData = new Map<string, ColumnData>()
  rowClass: RowClass<R> | undefined = undefined
  /** For each column, spans of values that form one group each. */
  groupClusters: Readonly<Record<string, readonly GroupCluster[]>> | undefined = undefined

  /** All rows are being replaced. */
  loadingData = false
  /** The last full load. */
  fullLoad: FullLoad | undefined = undefined
  /** The last saves. The next ones wait for them. */
  lastSaves: Record<SaveTurns, Promise<unknown>> = { all: Promise.resolve(), transaction: Promise.resolve() }
  /** The ends of the parts of transactions that have saved this map. */
  readonly openParts = new Set<Promise<void>>()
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
  /** What somebody has searched for. Further pages bring only that, until all rows are loaded anew. */
  searched: Searched | undefined = undefined

  /** The data pages since the last full load. */
  pages = new DataPages(this)
  readonly ownChanges = new OwnChanges()
  readonly rowMaps = new RowMaps()
  readonly hooks = new RunningHooks()

  protected ownQuery: QueryObject | undefined = undefined
  protected ownStore: Database | undefined = undefined
  private ownSchema: DataSchema | undefined = undefined
  private isUpsert = false
  private isLoaded = false
  private order: SortCriteria | null = null
  private grouping: SortCriteria | null = null

  // --- Hooks. They may be async; the map waits for those of loads and saves, which so can't wait for another one ---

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
  /** A load or save has failed, or a row was marked with an error. */
  onError?(error: Error, info: MapErrorInfo): unknown

  constructor(app: Session) {
    super()
    this.app = app
  }

  // --- What follows the rows in lists and forms ---

  abstract readonly clientRefs: ClientRefs
  /** A load waits until the list can be seen. */
  abstract needReload: boolean
  /** The current row. */
  abstract get row(): R | null
  abstract startAutoload(): void
  /** Empties the map, and gives the rows that it had. */
  abstract setAside(): FormerRows
  abstract sort(force?: boolean): void
  /** A full load begins. The rows that it brings take the elements of their records. */
  abstract reuseElements(): void
  /** The rows of a load are there. `isPage`: only those of one data page have come. */
  abstract showLoaded(isPage: boolean): void
  /** A search has hidden rows or shown them again. */
  abstract showFound(): void
  abstract updateElementsVisibleRow(row: R, options?: AddOptions): void
  abstract updateElementsInvisibleRow(row: R): void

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

  /** Sets the query without starting anything. Gives the one that was set before. */
  replaceQuery(query: QueryObject | undefined): QueryObject | undefined {
    const replaced = this.ownQuery
    this.ownQuery = query
    return replaced
  }

  getDataModel(): string | undefined {
    return this.query?.dm
  }

  /** Whether no two rows can be the same record, as those of joined tables can. */
  get hasRecordsOnce(): boolean {
    return false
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

  /** Removes all rows from the map only. */
  clear(): void {
    this.setAside().close()
  }

  /** Removes the row from the map only. The database keeps it. */
  remove(row: R | null = this.row): void {
    if (row) rowList.remove(this, row)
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

  // --- Loading ---

  /** The object from which the rows come. */
  get source(): RowSet {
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

  /**
   * Loads the rows anew. What isn't stored is lost, also when its `save()` still waits for another one, and then says true. So a list
   * that renews itself, or is loaded again after each save, does that only while it has neither `isModified()` nor `loadingData`.
   * Until the new rows are there, the old ones can be tapped but have no `position`: whoever keeps the user's choice notes its key at
   * the tap.
   */
  reload(options: LoadOptions = {}): Promise<this> {
    return this.load({ ...options, reload: true })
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
    return loadQuery.execQuery(this, query, options)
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
    return loadQuery.calcRowCount(this, query, store)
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

  /** Whose full load must end before this map can load: its own, or that of another one with the same rows. */
  findLoading(): RowSet | undefined {
    return this.loadingData ? this : undefined
  }

  /** Whether rows that are let go come back as they are. */
  canLoadAgain(): boolean {
    return true
  }

  // --- Saving ---

  /** Writes the changed rows one by one. False when one of them has failed: `onError` gets the reason. */
  save(options: SaveOptions = {}): Promise<boolean> {
    return saving.saveInTurn(this, options)
  }

  // --- Filters ---

  /**
   * Narrows the following loads to rows whose column fits. A text finds all that begin with it, also with `qbe: false`, which takes
   * operators as signs like others. With or without it, "*" and "%" stand for any text: "100% A" finds no "100% Anna", but "100% A*"
   * does. `['Nord']` finds no "Nordend". `or`: rows that fit any of these filters are enough. Gives nothing for an unknown column.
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

  /**
   * "Nome, Prezzo desc", or a list of such items. A new order sorts the loaded rows at once, but "Èlite" after "Zeta" and empty
   * values first. Where people see that, `reload()` brings the order of a dictionary, with empty values last.
   */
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

  compareRows(first: R | undefined, second: R | undefined): number {
    return sorting.compareRows(this, first, second)
  }

  findRowPosition(row: R, wanted?: number): number {
    return sorting.findRowPosition(this, row, wanted)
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

  // --- JSON and copies ---

  /** The form that `loadFromJSON` reads. Collections have another one. */
  toJSON(): unknown {
    return this.intoJSON({ skipMetaInfo: false, rowAsArray: true, asString: false })
  }

  /**
   * The rows as a table for spreadsheets. Of a list that loads page by page, these are only the loaded ones.
   * `while ((await list.loadNextPage()) > 0);` brings the others.
   */
  async intoCSV(options?: CsvOptions): Promise<string> {
    const { intoCSV } = await import('./mapCsv')
    return intoCSV(this, options)
  }

  intoJSON(options: MapJsonOptions = {}): unknown {
    return mapJson.intoJSON(this, options)
  }

  loadFromJSON(json: unknown): void {
    mapJson.loadFromJSON(this, json)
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
}
