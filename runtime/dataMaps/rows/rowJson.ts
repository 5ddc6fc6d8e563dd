// Rows as JSON. Dates and bytes become texts, which their columns write.

import { isNull } from '../../../common/values'
import { DATA_TYPE_CLASSES } from '../../values/convert'
import type { DataColumn } from '../dataColumn'
import type { DataRow, RowValues } from '../dataRow'

export interface RowJsonOptions {
  /** Writes the values in the order of the columns instead of by name. */
  asArray?: boolean
  /** Only columns of the table that the map writes to are written. */
  skipUnbounds?: boolean
}

export function toArray(row: DataRow, options: RowJsonOptions = {}): unknown[] {
  const columns = row.getSchema()?.getColumns() ?? []
  return columns.map((column) => (isWritten(row, column, options) ? valueToJson(row, column) : null))
}

export function toRecord(row: DataRow, options: RowJsonOptions = {}): RowValues {
  const columns = row.getSchema()?.getColumns() ?? []
  const written = columns.filter((column) => isWritten(row, column, options))
  return Object.fromEntries(written.map((column) => [column.name, valueToJson(row, column)]))
}

export function loadFromArray(row: DataRow, read: unknown): void {
  if (!Array.isArray(read)) throw new Error('The values of a row must come as a list')
  for (const column of row.getSchema()?.columns.values() ?? [])
    row.assignValue(column.name, read[column.index])
}

/** For the debug trace. */
export function getDebugInfo(row: DataRow): object {
  const info: RowValues = {
    _class: 'DataRow',
    position: row.position,
    inserted: row.inserted,
    deleted: row.deleted,
    updated: row.updated,
    hidden: row.hidden,
  }
  for (const name of row.getSchema()?.columns.keys() ?? []) {
    info[name] = row.getColumn(name)
    const error = row.getError(name)
    if (error) info[`${name}_error`] = error
  }
  if (row.rowError) info['error'] = row.rowError
  return info
}

function isWritten(row: DataRow, column: DataColumn, { skipUnbounds }: RowJsonOptions): boolean {
  return !skipUnbounds || (row.datamap !== undefined && column.isMaster(row.datamap))
}

function valueToJson(row: DataRow, column: DataColumn): unknown {
  const value = row.getColumn(column.name)
  const kind = column.datatype && DATA_TYPE_CLASSES[column.datatype]
  const asText = !isNull(value) && (kind === 'dateTime' || kind === 'bytes')
  return asText ? column.valueToString(value, row.app) : value
}
