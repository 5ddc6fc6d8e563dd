// The place of a row in its map, and what happens when its state changes.

import type { DataRow } from '../dataRow'

export function positionOf(row: DataRow): number {
  const { datamap, uiProps } = row
  if (!datamap) return -1
  const { uiRows } = datamap
  // Rows seldom move, and lists ask often. So the last known place is tried first.
  if (uiRows[uiProps.lastPosition ?? -1] !== row) uiProps.lastPosition = uiRows.indexOf(row)
  return uiProps.lastPosition ?? -1
}

/** Deleted and hidden rows leave the list. Others come back to their place in it. */
export function changeVisibility(row: DataRow, change: () => void): void {
  const wasVisible = row.isVisible()
  change()
  followVisibility(row, wasVisible)
}

export function followVisibility(row: DataRow, wasVisible: boolean): void {
  const isVisible = row.isVisible()
  const { datamap } = row
  if (isVisible === wasVisible || !datamap) return
  if (!isVisible) datamap.updateElementsInvisibleRow(row)
  // The row may have left the list since it was hidden.
  else if (datamap.rows.includes(row))
    datamap.updateElementsVisibleRow(row, { position: datamap.findRowPosition(row) })
}

export function restoreOriginal(row: DataRow): void {
  if (row.inserted) {
    row.datamap?.remove(row)
    return
  }
  row.deleted = false
  for (const column of Array.from(row.originalValues?.keys() ?? []))
    row.setValue(column, row.getOriginalValue(column), false)
  row.clearErrors()
}
