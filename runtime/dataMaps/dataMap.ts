// The rows of a `RowSet`, and the elements of a screen that show them: a list with a copy of its template for each row,
// headers and footers of groups, forms that show the current row. Screens make their maps in `onBuild`, and say in
// `onBind` which elements show what. Code that only wants rows gets a map from `database.query`.

import type { QueryObject } from '../database/query'
import type { Session } from '../session/session'
import { inBackground } from '../errors/inBackground'
import type { ElementDescription } from '../view/description'
import { asElement } from '../view/internalProperties'
import type { AnyElement } from '../view/internalProperties'
import type { BoundDataMap, RemElem } from '../view/remElem'
import { TreeNode } from '../view/treeNode'
import type { CloneMap, TreeParent } from '../view/treeNode'
import type { View } from '../view/view'
import type { NavigateEvent } from '../view/widgets/container'
import * as binding from './shown/binding'
import type { ElementToUpdate } from './shown/binding'
import { ClientRefs } from './loading/clientRefs'
import type { SearchOptions } from './dataColumn'
import { DataChanges } from './dataChanges'
import type { DataGroup } from './groups/dataGroup'
import type { DataRow } from './dataRow'
import type { GroupElement } from './groups/groupElements'
import type { DataSchema, SchemaDefinition } from './dataSchema'
import * as listElements from './shown/listElements'
import type { DataOperation, OutputElement } from './shown/listElements'
import * as listPaging from './shown/listPaging'
import { ListWindow } from './shown/listWindow'
import * as loadedRows from './shown/loadedRows'
import type { PagingMode } from './loading/loading'
import type { FormerRows } from './loading/fullLoad'
import * as mapJson from './mapJson'
import * as position from './position'
import * as visibleRows from './shown/visibleRows'
import type { AddOptions } from './rows/rowList'
import { RowSet } from './rowSet'
import { KeptElements } from './shown/keptElements'
import { RowGroups } from './groups/rowGroups'
import { RowUpdates } from './shown/rowUpdates'
import { TextSearches } from './searching/textSearch'
import type { SearchHookOptions } from './searching/textSearch'
import * as sorting from './searching/sorting'
import type { GivenCriteria } from './searching/sorting'
import * as subMaps from './shown/subMaps'

export type { ColumnData, MapErrorInfo } from './rowSet'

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
  /** Loads bring the rows in this order. Those that code adds stay where it puts them until `sort()`. */
  orderBy?: GivenCriteria
  groupBy?: GivenCriteria
  expandedGroupLevels?: number
  /** How many rows the list shows at first, and how many each further page adds; 0 for all. */
  pageSize?: number
  /** The list has elements only for the rows near the screen. All of them must have the same size. */
  useWindow?: boolean
  /** How many rows one query brings when the map loads page by page. */
  dataPageSize?: number
  dataPagingMode?: PagingMode
  dataPagingPreCount?: boolean
  maxRows?: number
  /** The map loads as soon as its list is visible, and again when a value that its query refers to changes. */
  autoLoad?: boolean
  /**
   * For a list inside the rows of another one, as a tree needs it: the list stands again inside each of its own rows, at their
   * end.
   */
  recursive?: boolean
  optimisticLocking?: boolean
  searchOptions?: SearchOptions
}

export class DataMap<R extends DataRow = DataRow> extends RowSet<R> implements BoundDataMap {
  view: View | undefined
  parentElement: MapParent | undefined
  /** The maps inside this one. Each row gets its own copies of them. */
  elements: TreeNode[] = []
  /** The row that a sub-map's copy belongs to. */
  parent: DataRow | undefined = undefined
  /** The map that this one was copied from. */
  templateDataMap: DataMap | undefined = undefined
  recursive = false
  /**
   * The screen or row that showed the map has gone, and other maps may use its elements. What still arrives isn't
   * shown.
   */
  isClosed = false

  autoLoad = false
  /** A load waits until the list can be seen. */
  needReload = false

  oldRow: R | undefined = undefined

  listBox: RemElem | undefined = undefined
  /** The element that follows the template in its list. Rows are placed before it. */
  templateSiblingID: string | undefined = undefined
  /** The same for the headers of groups, where they contain the rows. */
  headerSiblingID: string | undefined = undefined
  outputElements: OutputElement[] = []
  /** These elements get no rows at present. */
  isDataHeld = false
  /** The element that holds the headers and footers of groups. */
  headerBox: RemElem | undefined = undefined
  footerBox: RemElem | undefined = undefined
  /** Groups above this level are collapsed at first. The outermost ones have level 0, so -1 collapses all. */
  expandedGroupLevels = Infinity
  /** The elements of the rows that a load replaces. */
  uiRecycleBin = new KeptElements()

  readonly rowGroups = new RowGroups(this)
  readonly rowUpdates = new RowUpdates(this)
  readonly dataChanges = new DataChanges(this)
  readonly clientRefs = new ClientRefs(this)
  readonly listWindow = new ListWindow(this)
  private readonly textSearches = new TextSearches(this)

  private ownTemplate: RemElem | undefined = undefined
  private header: RemElem | undefined = undefined
  private footer: RemElem | undefined = undefined
  private ownPosition: number | null = null
  private hasWindow = false
  private shownPageSize = 0
  private shownRows = 0

  // --- Hooks. They may be async ---

  /** Declares the template, the boxes and the links to columns, once the screen's design is complete. */
  override onBind?(): void
  /** Called when rows or values have changed, once for all changes of a turn. */
  onDataChange?(): unknown
  /** False refuses the change. */
  onPositionChange?(position: number | null, newPosition: number | null): unknown
  /** The user has changed a value in an element. A calendar tells of moved events itself (`onEventDrop`, `onEventResize`). */
  onValueChange?(row: R, column: string, oldValue: unknown, newValue: unknown): unknown
  /** Called when somebody searches for a text. The hook may find the rows itself, and then sets `options.skip`. */
  onSearch?(text: string, options: SearchHookOptions): unknown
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
    super(owner instanceof TreeNode ? owner.app : owner)
    if (owner instanceof TreeNode) {
      this.view = owner
      this.parentElement = parent ?? owner
    }
    if (definition) this.applyDefinition(definition)
  }

  /** Applies what a screen says of the map, and registers it in the session. */
  applyDefinition({ id, ...definition }: DataMapDefinition): void {
    Object.assign(this, definition)
    if (id) this.pid = id
    this.register()
    // It would work until there are more rows than a phone may load.
    if (definition.dataPageSize && definition.dataPagingMode === undefined)
      this.app.dttobj.addWarning(
        this.pid ?? '',
        `${this.name ?? 'A list'} loads all rows at once: its dataPageSize needs a dataPagingMode`,
      )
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
    // Those that `onBuild` has inserted had no list yet.
    for (const row of this.uiRows) row?.updateElement()
    // How many of them are a page depends on the headers, which are known now.
    if (this.groups.length > 0) this.fitPageLimit()
    for (const child of this.elements) child.bindData?.()
  }

  // --- Position ---

  /** The current row. */
  get row(): R | null {
    return this.position === null ? null : (this.uiRows[this.position] ?? null)
  }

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

  // --- Notices ---

  fireOnValueChange(row: DataRow, column: string, oldValue: unknown, newValue: unknown): void {
    if (this.onValueChange)
      inBackground(this.app, () => this.onValueChange?.(row as R, column, oldValue, newValue))
  }

  fireOnDataChange(): void {
    this.dataChanges.note()
  }

  /** Tells the map's observers that a property has another value. */
  notify(name: string, oldValue: unknown): void {
    this.app.application.observer.getNotifier(this).notify({ name, oldValue })
  }

  // --- Loads when somebody can see the rows ---

  startAutoload(): void {
    loadedRows.startAutoload(this)
  }

  /** Runs a waiting load as soon as somebody can see the rows. */
  refreshData(): void {
    loadedRows.refreshData(this)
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

  /** The outermost groups. */
  get groups(): readonly DataGroup[] {
    return this.rowGroups.top
  }

  // --- Search ---

  /**
   * Loads the rows that fit a typed text: those that it describes exactly, or else begins, or else that contain it in
   * any text. The empty text brings all rows. What isn't saved is lost, as with `reload`.
   */
  search(text: unknown): Promise<void> {
    return this.textSearches.run(text)
  }

  async fireOnSearch(text: string, options: SearchHookOptions): Promise<void> {
    await this.onSearch?.(text, options)
  }

  // --- Following the rows ---

  setAside(): FormerRows {
    return loadedRows.setAside(this)
  }

  showLoaded(isPage: boolean): void {
    loadedRows.showLoaded(this, isPage)
  }

  showFound(): void {
    this.updatePageLimit()
    this.position = null
    this.position = 0
    this.updateElements()
  }

  sort(force = false): void {
    sorting.sort(this, force)
  }

  updateElementsVisibleRow(row: R, options?: AddOptions): void {
    visibleRows.showRow(this, row, options)
  }

  updateElementsInvisibleRow(row: R): void {
    visibleRows.unshowRow(this, row)
  }

  /** Keeps the elements of the rows. The rows that a load brings for the same records take them. */
  reuseElements(): void {
    listPaging.reuseElements(this)
  }

  removeUnusedElements(): void {
    listPaging.removeUnusedElements(this)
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

  /** While several loads follow each other, these elements wait for the rows of the last one. */
  holdElementsData(isHeld: boolean): void {
    listElements.holdData(this, isHeld)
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
    const hadPages = this.shownPageSize > 0
    this.shownPageSize = Math.max(0, size)
    if (hadPages && this.shownPageSize === 0) listPaging.showAllRows(this)
    else this.pageLimit = this.shownRows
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

  updateMoreRows(): void {
    listPaging.updateMoreRows(this)
  }

  /** The user has scrolled near the end of the list. */
  nextPage(): Promise<void> {
    return listPaging.nextPage(this)
  }

  // --- Window mode: only rows near the screen have elements ---

  /** Must be set before the template. */
  get useWindow(): boolean {
    return this.hasWindow && this.ownTemplate !== undefined
  }

  set useWindow(isWanted: boolean) {
    this.hasWindow = isWanted
    // Nobody could scroll to rows that the list hasn't counted.
    if (isWanted) this.dataPagingPreCount = true
  }

  /** The user has scrolled, and the page is about to show the rows from `start` up to `end`. */
  onMissingRecord(start: number, end: number): void {
    this.listWindow.show(start, end)
  }

  /** Tells the list its length. */
  updateRowCount(): void {
    if (this.useWindow) this.listBox?.set('rowCount', this.count)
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
    if (!isOpen) return
    if (this.isClosed) this.reopen()
    this.initElement()
  }

  /** Its screen had closed, and is shown again. */
  protected reopen(): void {
    this.isClosed = false
    this.app.eleMap.set(this.id, this)
    this.clientRefs.followAgain()
    // Its first load may still wait until somebody can see the list.
    this.refreshData()
    if (this.elements.length === 0) return
    // The lists inside its rows have closed for good. A row gets new ones together with its element.
    for (const row of this) {
      row.removeElement()
      row.element = undefined
      row.updateElement()
    }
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
  }

  /** Rows get their access rules from their template. */
  override applyRules(): void {
    this.template?.applyRules()
  }

  override clearRules(): void {
    this.template?.clearRules()
  }

  override getDebugInfo(childLevel = 0): object {
    return mapJson.getDebugInfo(this, childLevel)
  }

  /** A map with the same definition and without rows, for a copy of the elements around it. */
  override clone(map?: CloneMap, view = this.view): DataMap<R> {
    return subMaps.cloneMap(this, map, view) as DataMap<R>
  }

  /** Gives a row its own copies of the maps inside this one, once it has an element. */
  cloneChildsForRow(row: R, lists?: subMaps.ListElements): void {
    subMaps.cloneChildsForRow(this, row, lists)
  }

  /** The development environment changes the map of a running app. */
  chgProp({ name, value }: { name: string; value: unknown }): void {
    Reflect.set(this, name.replace(/^cst_/, ''), value)
  }
}
