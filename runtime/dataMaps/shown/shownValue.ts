// Writes a value of a row into an element.

import type { RemElem } from '../../view/remElem'
import type { ElementToUpdate } from './binding'
import type { DataColumn } from '../dataColumn'
import type { DataRow } from '../dataRow'

export function writeValue(
  row: DataRow,
  column: DataColumn,
  { element, property, style }: ElementToUpdate,
): void {
  const value = shownValue(row, column, row.getColumn(column.name), element)
  if (style) element.style[property] = value as string
  else element.set(property, value)
}

/** Fields take dates, bytes and JSON as texts, each in its own format. */
function shownValue(row: DataRow, column: DataColumn, value: unknown, element: RemElem): unknown {
  if (value === undefined || value === null) return null
  if (typeof value !== 'object' && column.datatype !== 'j') return value
  return column.valueToString(value, row.app, { element })
}
