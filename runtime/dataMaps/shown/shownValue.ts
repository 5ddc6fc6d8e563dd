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
  if (style) {
    element.style[property] = value as string
    return
  }
  if (typeof value === 'number') keepTypedNumber(element, property, value)
  element.set(property, value)
}

/** Whoever types "12,50" must not find "12" in the place of his "12,". Only others get the number. */
function keepTypedNumber({ app, clid }: RemElem, property: string, value: number): void {
  const typed = clid?.get(property)
  if (typed?.v && typeof typed.v === 'string' && Number(app.locale.plainNumber(typed.v)) === value)
    Object.assign(typed, { v: value, isPassedOn: false })
}

/** Fields take dates, bytes and JSON as texts, each in its own format. */
function shownValue(row: DataRow, column: DataColumn, value: unknown, element: RemElem): unknown {
  if (value === undefined || value === null) return null
  if (typeof value !== 'object' && column.datatype !== 'j') return value
  return column.valueToString(value, row.app, { element })
}
