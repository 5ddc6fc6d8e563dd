// Shows changed rows on the screen.

import { nextTurn } from '../../../common/turns'
import { toError } from '../../errors/exceptions'
import { inBackground } from '../../errors/inBackground'
import type { RemElem } from '../../view/remElem'
import type { DataColumn } from '../dataColumn'
import type { DataMap } from '../dataMap'
import type { DataRow } from '../dataRow'
import { removeEmptyGroups, updateFooterElements, updateHeaderElements } from '../groups/groupElements'
import { moveElement } from './listWindow'
import { passElement } from './lateEdits'
import { removeElementsAfter, removeLeftElements } from './listPaging'
import { placeElements } from './rowOrder'
import { writeValue } from './shownValue'
import { addToSlices } from './updateSlices'
import type { Slice, SlicedWork } from './updateSlices'

export class RowUpdates implements SlicedWork {
  private readonly waiting = new Set<DataRow>()
  /** How many calls of `onRowComposition` are still running. */
  private composing = 0
  private isNoticeAsked = false
  /** From this position on, elements may still be missing on the page or stand in another order. */
  private disorderFrom = Infinity

  constructor(private readonly map: DataMap) {}

  get isEmpty(): boolean {
    return this.waiting.size === 0
  }

  has(row: DataRow): boolean {
    return this.waiting.has(row)
  }

  add(row: DataRow): void {
    this.waiting.add(row)
    addToSlices(this.map.app, this)
  }

  /** Doesn't let the row wait for others. */
  hurry(row: DataRow): void {
    this.waiting.delete(row)
    this.update(row)
  }

  /** In window mode, each element has the number of its row instead. */
  noteDisorder(from = 0): void {
    if (!this.map.useWindow) this.disorderFrom = Math.min(this.disorderFrom, from)
  }

  cancel(row: DataRow): void {
    this.waiting.delete(row)
  }

  clear(): void {
    this.waiting.clear()
  }

  /** Calls the app's hook once everything is on the screen. */
  noteEnd(): void {
    if (this.isNoticeAsked || !this.map.afterUpdatingView || !this.isIdle()) return
    this.isNoticeAsked = true
    nextTurn(() => {
      this.isNoticeAsked = false
      // Rows that have changed meanwhile lead here again when they are done.
      if (this.isIdle()) inBackground(this.map.app, () => this.map.afterUpdatingView?.())
    })
  }

  private isIdle(): boolean {
    return this.waiting.size === 0 && this.composing === 0
  }

  runIn(slice: Slice): boolean {
    const { parent } = this.map
    // The row around a nested list must be shown first, because the list's elements stand in it.
    if (parent?.datamap?.rowUpdates.has(parent)) return true
    // The row around this list isn't shown. When it is, it asks for all rows of the list.
    if (hasNoPlace(this.map)) this.waiting.clear()
    // The hooks of the load may still run. Its rows don't wait for them, nor do the former ones stay so long.
    if (this.map.loaded) removeLeftElements(this.map)
    for (const row of this.waiting) {
      this.waiting.delete(row)
      try {
        this.update(row)
      } catch (error) {
        // The failure of one row doesn't keep the others from being shown.
        inBackground(this.map.app, () => Promise.reject(toError(error)))
      }
      slice.countRow()
      if (slice.isOver) break
    }
    if (this.disorderFrom < Infinity) {
      placeElements(this.map, this.disorderFrom)
      this.disorderFrom = Infinity
    }
    if (this.waiting.size > 0) return true
    if (this.map.pageSize > 0) removeEmptyGroups(this.map.groups)
    return false
  }

  private update(row: DataRow): void {
    const { map } = this
    // Meanwhile the row may have left the list, or moved behind the part that is shown.
    if (row.datamap === map && row.position >= 0) {
      const { group } = row
      if (group) updateHeaderElements(row)
      // A list can consist of headings and totals alone.
      const hasOwnElements = map.template !== undefined || map.row === row
      if (hasOwnElements && isShown(row) && group?.isVisible() !== false) this.show(row)
      if (group) updateFooterElements(row)
      if (!row.hasElement() && group?.isVisible() !== false) removeElementsAfter(map, row.position)
      // The list may end with the header and footer of a collapsed group, or where the loaded rows do.
      if (row.position === map.pageLimit - 1 || !map.uiRows[row.position + 1]) map.updateMoreRows()
    }
    this.noteEnd()
  }

  private show(row: DataRow): void {
    const { map } = this
    const isNew = !row.hasElement() && row.inPagination()
    if (isNew && (map.template || !row.map)) row.createElement()
    showErrors(row)
    for (const column of map.schema?.columns.values() ?? []) showColumn(row, column)
    const { element } = row
    if (!element) return
    this.compose(row, element)
    if (!row.hasElement()) return
    if (map.useWindow) moveElement(row)
    if (isNew && map.useWindow) map.listBox?.appendChild(element)
    if (isNew) this.noteDisorder(row.position)
  }

  /**
   * Lets the app adjust the element. A new element is sent in this turn, even if the app's hook is still waiting for
   * something.
   */
  private compose(row: DataRow, element: RemElem): void {
    const { map } = this
    if (!map.onRowComposition) return
    inBackground(map.app, async () => {
      this.composing++
      try {
        const running = map.onRowComposition?.(row, element)
        if (running instanceof Promise) await running
      } finally {
        this.composing--
        this.noteEnd()
      }
    })
  }
}

function hasNoPlace(map: DataMap): boolean {
  const { parent } = map
  return (parent?.datamap?.template && !parent.hasElement()) || isInTemplate(map)
}

/** Whether the list only stands in the template of the rows around it. Each of them has a copy, which shows its rows. */
function isInTemplate({ parent, parentDatamap, listBox }: DataMap): boolean {
  const around = parentDatamap?.template
  return !parent && around !== undefined && (listBox === around || listBox?.isChildOf(around) === true)
}

/** Whether the row is shown, either in the list or as the current row in elements outside it. */
export function isShown(row: DataRow): boolean {
  return row.hasElement() || row.inPagination() || row.datamap?.row === row
}

function showErrors(row: DataRow): void {
  const { element, rowError } = row
  if (element && (element.errorText || rowError)) element.errorText = rowError
}

function showColumn(row: DataRow, column: DataColumn): void {
  const { datamap } = row
  const shown = datamap?.getElementsToUpdateForRow(column.name, row) ?? []
  if (shown.length === 0) return
  const error = row.getError(column.name)
  for (const target of shown) {
    const { element } = target
    // An element outside the list always shows the current row, and the user's changes there are meant for it.
    const former = element.dataRow as DataRow | null
    if (former !== row) {
      element.setDataRow(row)
      passElement(element, target.property, row, former)
    }
    writeValue(row, column, target)
    if (element.errorText || error) element.errorText = error
  }
}
