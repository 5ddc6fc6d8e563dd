// Holds other elements and lays them out; with a data map it is the box of a list.

import type { Layout } from '../../../common/screens'
import { callClient } from '../clientMethods'
import type { PageEvent } from '../../../common/events'
import type { Reports } from '../../../common/widgetTable'
import { RemElem } from '../remElem'

/** Where the user wants to go in a list: a key's name, or a position. */
export interface NavigateEvent {
  cmd?: string
  columns?: number
  rows?: number
  pos?: number
}

/** Places in a list that needs elements for its rows. The last one is the first that it doesn't need. */
export interface MissingRecordEvent {
  start: number
  end: number
}

export class Container extends RemElem {
  static override readonly reports: Reports = { ...RemElem.reports, firstRec: 'state', lastRec: 'state' }

  /** Tag of the page node, "div" without one. */
  tag?: string
  layout?: Layout
  /** Columns of the table layout. */
  numCols?: number
  numRows?: number
  /** Duration of an animated scroll in milliseconds. */
  scrollDuration?: number

  onResize?(event: PageEvent, element: this): unknown
  /** The user comes near the end of the rows shown so far. */
  onNextPage?(event: { pos: number }, element: this): unknown
  /** The window of a virtual list shows rows that have no element yet. */
  onMissingRecord?(event: MissingRecordEvent, element: this): unknown
  onNavigate?(event: NavigateEvent, element: this): unknown

  // --- The table layout; rows and columns count from 0, a missing position means the end ---

  addTableRow(position?: number): void {
    callClient(this, 'addTableRow', [position])
  }

  addTableColumn(position?: number): void {
    callClient(this, 'addTableColumn', [position])
  }

  /** Moves the page node of an element of the same screen into the cell. */
  setCellContent(element: RemElem, row: number, column: number): void {
    callClient(this, 'setCellContent', [element.id, row, column])
  }

  removeCellContent(row: number, column: number): void {
    callClient(this, 'removeCellContent', [row, column])
  }

  setRowSpan(row: number, column: number, rowspan: number): void {
    callClient(this, 'setRowSpan', [row, column, rowspan])
  }

  setColSpan(row: number, column: number, colspan: number): void {
    callClient(this, 'setColSpan', [row, column, colspan])
  }
}
