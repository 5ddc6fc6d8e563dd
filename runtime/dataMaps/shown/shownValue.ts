// Writes a value of a row into an element.

import { compareValues } from '../../../common/values'
import type { RemElem } from '../../view/remElem'
import type { ElementToUpdate } from './binding'
import type { DataColumn } from '../dataColumn'
import type { DataRow } from '../dataRow'

export function writeValue(
  row: DataRow,
  column: DataColumn,
  { element, property, style }: ElementToUpdate,
): void {
  const value = row.getColumn(column.name)
  const shown = shownValue(row, column, value, element)
  if (style) {
    element.style[property] = shown as string
    return
  }
  keepTyped(column, element, property, value)
  element.set(property, shown)
}

/** Whoever types "12,50" or "24/12" must not find "12" in the place of his "12,", or a whole date in that of "24/1". */
function keepTyped(column: DataColumn, element: RemElem, property: string, value: unknown): void {
  const { app, clid } = element
  const typed = clid?.get(property)
  if (!typed?.v || typeof typed.v !== 'string') return
  // Only others get the number.
  if (typeof value === 'number' && Number(app.locale.plainNumber(typed.v)) === value)
    Object.assign(typed, { v: value, isPassedOn: false })
  else if (value instanceof Date && compareValues(column.stringToValue(typed.v, app, { element }), value))
    typed.isUnfinished = true
}

/** Fields take dates, bytes and JSON as texts, each in its own format. */
function shownValue(row: DataRow, column: DataColumn, value: unknown, element: RemElem): unknown {
  if (value === undefined || value === null) return null
  if (typeof value !== 'object' && column.datatype !== 'j') return value
  return column.valueToString(value, row.app, { element })
}
