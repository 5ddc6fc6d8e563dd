// Reads and changes the values of a row. Each change remembers the value in the database and tells whoever watches the
// row.

import { generateUID } from '../../../common/ids'
import { compareValues, isNull } from '../../../common/values'
import { DATA_TYPE_CLASSES } from '../../values/convert'
import { rowFields } from '../dataColumn'
import type { DataColumn } from '../dataColumn'
import type { DataRow, RowValues } from '../dataRow'

/**
 * The original value is read before the new one is assigned, and kept after it, since
 * setOriginalValue compares with what the row holds then. With 2 loaded, setting 3 keeps the 2 as
 * original; setting 2 again drops it. An equal value ends the call at once, so nobody is told.
 */
export function setValue(row: DataRow, column: string, value: unknown, convert: boolean): void {
  const current = row.getColumn(column)
  if (compareValues(current, value)) return
  const original = row.getOriginalValue(column)
  row.assignValue(column, value, convert)
  row.setOriginalValue(column, original)
  row.notifyChangeToParentObserver(column, current)
  row.updateElement()
  row.datamap?.updateElementsData(row)
}

/**
 * Only puts the value in place: it neither marks the row as changed nor tells anyone. Names
 * without a column become plain properties of the row.
 */
export function assignValue(row: DataRow, column: string, value: unknown, convert: boolean): void {
  const definition = row.getSchema()?.columns.get(column)
  if (definition) {
    row.getValueContainer(definition)[column] = convert ? converted(row, definition, value) : value
    return
  }
  // Names of values may come from outside. They must never replace members that the row needs itself.
  if (column in Object.getPrototypeOf(row) || column in rowFields) {
    row.app.dttobj.addWarning('', `"${column}" is no column, and rows have their own use for that name`)
    return
  }
  Reflect.set(row, column, value)
}

export function assignAll(row: DataRow, data: DataRow | RowValues): void {
  for (const [name, value] of valuesOf(data)) row.assignValue(name, value)
}

/** Keeps the database's value of a changed column. It is forgotten when the column has that value again. */
export function setOriginalValue(row: DataRow, column: string, oldValue: unknown): void {
  if (!compareValues(oldValue, row.getColumn(column))) {
    row.updated = true
    row.originalValues?.set(column, oldValue)
    return
  }
  // The row stays marked as changed as long as another column still differs.
  const originals = row.originalValues
  if (!originals) return
  originals.delete(column)
  if (originals.size === 0) row.updated = false
}

export function notifyObservers(row: DataRow, column: string, oldValue: unknown): void {
  const { datamap } = row
  const { observer } = row.app.application
  // Whoever watches the map hears only of its current row.
  if (datamap && observer.isObserved(datamap) && datamap.row === row)
    datamap.notify(`row.${column}`, oldValue)
  if (observer.isObserved(row)) observer.getNotifier(row).notify({ name: column, oldValue })
}

export function initDefaults(row: DataRow, all: boolean): void {
  for (const column of row.getSchema()?.columns.values() ?? []) {
    // Unless all are asked for, only unbound columns get a default. A null counts as a value and
    // stays.
    if (!all && !column.unbound) continue
    if (row.getColumn(column.name) !== undefined) continue
    const value = defaultValue(row, column)
    if (value !== undefined) row.setValue(column.name, value)
  }
}

/**
 * Nulls in the criteria are ignored: { Nome: 'a', Prezzo: null } compares Nome alone. If nothing
 * else is left, no row matches.
 */
export function matches(row: DataRow, other: DataRow | RowValues): boolean {
  const compared = valuesOf(other).filter(([, value]) => !isNull(value))
  return compared.length > 0 && compared.every(([name, value]) => plain(row.getColumn(name)) === plain(value))
}

function converted(row: DataRow, column: DataColumn, value: unknown): unknown {
  const { datatype: dstDT, maxlength: maxLength } = column
  return row.app.locale.convertValue(value, { dstDT, maxLength })
}

function defaultValue(row: DataRow, column: DataColumn): unknown {
  const { datatype, default: preset, pk, maxlength } = column
  if (preset !== undefined) {
    const { locale } = row.app
    // These words have a meaning only in date and time columns. In a text column 'today' stays a
    // text.
    if (datatype && DATA_TYPE_CLASSES[datatype] === 'dateTime') {
      if (preset === 'now') return new Date()
      if (preset === 'today') return locale.today().toDate()
      if (preset === 'time') return locale.time().toDate()
    }
    return preset
  }
  return pk && datatype === 'id' ? generateUID(maxlength) : undefined
}

function valuesOf(data: DataRow | RowValues): [string, unknown][] {
  if (!isRow(data)) return Object.entries(data)
  return [...(data.getSchema()?.columns.keys() ?? [])].map((name) => [name, data.getColumn(name)])
}

function isRow(data: DataRow | RowValues): data is DataRow {
  // Plain values parsed from JSON can't hold a function, so a key of that name doesn't make them a
  // row.
  return typeof data.getSchema === 'function'
}

/**
 * Objects are compared by their JSON text, so the order of their keys counts.
 */
function plain(value: unknown): unknown {
  return typeof value === 'object' && value !== null ? JSON.stringify(value) : value
}
