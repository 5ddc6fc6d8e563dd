// Shows changed rows on the screen.

import { nextTurn } from '../../../common/turns'
import { toError } from '../../errors/exceptions'
import { inBackground } from '../../errors/inBackground'
import type { RemElem } from '../../view/remElem'
import { showRecord } from '../../view/seenRecords'
import type { DataColumn } from '../dataColumn'
import type { DataMap } from '../dataMap'
import type { DataRow } from '../dataRow'
import { removeEmptyGroups, updateFooterElements, updateHeaderElements } from '../groups/groupElements'
import { moveElement } from './listWindow'
import { placeElement, removeElementsAfter } from './placement'
import { writeValue } from './shownValue'
import { showOwnFields } from './ownFields'
import { isSameRecord, passElement, showTurn } from './passedElements'
import { addToSlices } from './updateSlices'
import type { Slice, SlicedWork } from './updateSlices'

export class RowUpdates implements SlicedWork {
  private readonly waiting = new Set<DataRow>()
  /** How many calls of `onRowComposition` are still running. */
  private composing = 0
  private isNoticeAsked = false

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

  /** Somebody needs the row's element as it is about to be. */
  showAtOnce(row: DataRow): void {
    const { parent } = this.map
    // The element stands in that of the row around it.
    if (parent) parent.datamap?.rowUpdates.showAtOnce(parent)
    if (!hasNoPlace(this.map) && this.waiting.delete(row)) this.update(row)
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
    if (row.element) {
      showOwnFields(row)
      this.compose(row, row.element)
      showRecord(row.element)
    }
    if (isNew && row.hasElement()) placeElement(map, row)
    else if (map.useWindow && row.hasElement()) moveElement(row)
  }

  /**
   * Lets the app adjust the element. A new element is sent in this turn, even if the app's hook is still waiting for
   * something.
   */
  private compose(row: DataRow, element: RemElem): void {
    const { map } = this
    if (!map.onRowComposition) return
    const { uiProps } = row
    inBackground(map.app, async () => {
      uiProps.composing = (uiProps.composing ?? 0) + 1
      this.composing++
      try {
        const running = map.onRowComposition?.(row, element)
        if (running instanceof Promise) await running
      } finally {
        uiProps.composing--
        this.composing--
        if (uiProps.composing === 0 && !row.hasElement()) row.element = undefined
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
      if (former && !isSameRecord(row, former)) passElement(element, target.property, former)
    }
    showTurn(element, target.property)
    writeValue(row, column, target)
    if (element.errorText || error) element.errorText = error
  }
}
