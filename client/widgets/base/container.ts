// Holds other elements and lays them out: in a row, in a column, in the cells of a table, each at its own place, or
// simply one after the other. Most widgets with children derive from it.

import { declareCommands } from '../../commands/clientObject'
import type { ElementDescription, InsertEntry, PropertySet } from '../../element/description'
import { Element, elementCommands } from '../../element/element'
import type { TreeNode } from '../../element/element'
import { newNode } from '../../element/nodes'
import { loadScripts } from '../../../common/lostScripts'
import { containerProperties } from './containerLayout'
import type { Layout } from '../../../common/screens'
import { reportScrolling, reportsAlways, shareScrolling } from './containerScroll'
import { CurrentRow } from './currentRow'
import { ListPaging } from './listPaging'
import type { ListWindow } from './window/listWindow'
import { Scrolling } from './scrolling'
import * as table from './tableLayout'

export const containerCommands = declareCommands<Container>(
  ['addTableRow', 'addTableColumn', 'setCellContent', 'removeCellContent', 'setRowSpan', 'setColSpan'],
  elementCommands,
)

export class Container extends Element {
  layout: Layout | undefined
  /** Columns of the table layout. */
  numCols: number | undefined
  /** The row of the table that takes the next child. */
  lastRowInserted: HTMLElement | undefined
  /** When the application side last scrolled the container, in ms of the page's clock. */
  scrollSetTime: number | undefined
  /** Least time between two reports of the user's scrolling, in milliseconds. */
  scrollPause = 0
  /** Set when the container is a list that has more rows than it shows. */
  private paging: ListPaging | undefined
  /** Set when the container is a list with elements only for the rows near the screen. */
  window: ListWindow | undefined
  private isWindowed = false
  /** The first row on the screen, as another renderer has reported it, or this one before its page was loaded again. */
  firstRecord: number | undefined
  private ownRow: CurrentRow | undefined
  private ownScrolling: Scrolling | undefined

  override get commands(): ReadonlySet<string> {
    return containerCommands
  }

  protected override createNode(description: ElementDescription): HTMLElement {
    if (description.layout === 'table') return document.createElement('table')
    return newNode(description.tag, 'div')
  }

  override setOther(name: string, value: unknown, props: PropertySet): void {
    const apply = containerProperties.get(name)
    if (apply) apply(this, value, props)
    else super.setOther(name, value, props)
  }

  protected override get ownEvents(): readonly string[] {
    return ['onScroll', 'onNavigate']
  }

  override attachEvents(events: readonly string[] = []): void {
    super.attachEvents(events)
    if (events.includes('onScroll') || reportsAlways(this.client)) reportScrolling(this)
    if (events.includes('onNavigate')) this.currentRow.listenToKeys()
  }

  override onShared(): void {
    if (!this.asked.has('onScroll')) shareScrolling(this)
  }

  get currentRow(): CurrentRow {
    return (this.ownRow ??= new CurrentRow(this))
  }

  /** The node that scrolls. Some widgets have another one for it. */
  get scroller(): HTMLElement {
    return this.domObj
  }

  /** What stands above the rows of a list that has elements only for some of them. */
  get above(): HTMLElement | undefined {
    return undefined
  }

  get scrolling(): Scrolling {
    return (this.ownScrolling ??= new Scrolling(this))
  }

  /** Leaves the container where it is, also if its current row is still to come into sight. */
  stopScrolling(): void {
    this.ownRow?.stop()
    this.ownScrolling?.stop()
  }

  override appendChildObject(child: TreeNode, node: HTMLElement): void {
    if (this.layout === 'table') table.placeInCell(this, node)
    else super.appendChildObject(child, node)
  }

  override onRemoveChildObject(child: TreeNode): void {
    if (this.layout === 'table') table.removeEmptiedCells(this, child)
  }

  /** The new child is in the cell of its sibling, and needs its own. */
  override onPositionChildObject(_position: number): void {
    if (this.layout === 'table') this.changeLayout()
  }

  /** Asks for more rows when the user comes near the element with this id, which is the last one. */
  showMoreRows(lastId: unknown): void {
    const last = typeof lastId === 'string' && lastId !== '' ? lastId : null
    if (last) this.paging ??= new ListPaging(this)
    this.paging?.update(last)
  }

  /** From now on the list has elements only for some of these rows, and asks for others. */
  showRowCount(count: number): void {
    this.rowCount = count
    this.window?.update()
    if (this.isWindowed) return
    this.isWindowed = true
    this.openWindow().catch(reportError)
  }

  private async openWindow(): Promise<void> {
    // Few lists need this code, so it is loaded on demand.
    const { ListWindow } = await loadScripts(() => import('./window/listWindow'))
    if (this.client.eleMap.get(this.id) === this) this.window = new ListWindow(this)
  }

  override moveToListPosition(row: Element): void {
    this.window?.place(row)
  }

  /** A hidden list can't measure itself. It may be back before its page has noticed that it was away. */
  override visibilityChanged(visible: boolean): void {
    super.visibilityChanged(visible)
    if (visible) this.window?.update()
  }

  override insertBefore(entry: InsertEntry): TreeNode | undefined {
    this.paging?.hideMark()
    return super.insertBefore(entry)
  }

  override close(firstLevel?: boolean, triggerAnimation?: boolean): void {
    for (const part of [this.paging, this.window, this.ownRow, this.ownScrolling]) part?.stop()
    super.close(firstLevel, triggerAnimation)
  }

  /** Lays all children out again, in the order of their list. */
  changeLayout(): void {
    this.domObj.replaceChildren()
    this.lastRowInserted = undefined
    for (const child of this.elements ?? []) {
      for (const node of child.rootNodes()) this.appendChildObject(child, node)
    }
  }

  // --- Commands of the table layout; rows and columns count from 0, and without a position the end is meant ---

  addTableRow(position?: number | null): void {
    table.addRow(this, position)
  }

  addTableColumn(position?: number | null): void {
    table.addColumn(this, position)
  }

  /** Moves an element into a cell; "replace" empties the cell first. */
  setCellContent(elementId: string, row: number, column: number, operation?: string): void {
    table.setCellContent(this, elementId, { row, column }, operation === 'replace')
  }

  removeCellContent(row: number, column: number): void {
    table.removeCellContent(this, { row, column })
  }

  setRowSpan(row: number, column: number, rowspan: number): void {
    table.setRowSpan(this, { row, column }, rowspan)
  }

  setColSpan(row: number, column: number, colspan: number): void {
    table.setColSpan(this, { row, column }, colspan)
  }
}
