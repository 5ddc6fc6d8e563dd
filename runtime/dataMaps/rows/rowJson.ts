// Rows as JSON. Dates and bytes become texts, which their columns write.

import { isNull } from '../../../common/values'
import { DATA_TYPE_CLASSES } from '../../values/convert'
import type { Session } from '../../session/session'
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
  return columns.map((column) =>
    isWritten(row, column, options) ? jsonValue(column, row.getColumn(column.name), row.app) : null,
  )
}

export function toRecord(row: DataRow, options: RowJsonOptions = {}): RowValues {
  const columns = row.getSchema()?.getColumns() ?? []
  const written = columns.filter((column) => isWritten(row, column, options))
  return Object.fromEntries(
    written.map((column) => [column.name, jsonValue(column, row.getColumn(column.name), row.app)]),
  )
}

export function loadFromArray(row: DataRow, read: unknown): void {
  if (!Array.isArray(read)) throw new Error('The values of a row must come as a list')
  for (const column of row.getSchema()?.columns.values() ?? []) {
    // A short message can name a thousand columns for a thousand empty rows.
    if (column.index >= read.length) break
    row.assignValue(column.name, readValue(column, read[column.index], row.app))
  }
}

/** Dates and bytes travel as texts. */
export function isText({ datatype }: DataColumn): boolean {
  const kind = datatype && DATA_TYPE_CLASSES[datatype]
  return kind === 'dateTime' || kind === 'bytes'
}

/** The value as JSON has it. */
export function jsonValue(column: DataColumn, value: unknown, session: Session): unknown {
  return !isNull(value) && isText(column) ? column.valueToString(value, session) : value
}

/** Reads what has been written here. Phones can send anything, and get null for what they have written otherwise. */
export function readValue(column: DataColumn, value: unknown, session: Session): unknown {
  const { datatype } = column
  if (isNull(value)) return value
  if (session.servesPhone) {
    // What a service has sent for the phone was read already.
    const isRead = value instanceof Date || value instanceof Uint8Array
    // No check of a text would see what stands in a list.
    if (typeof value === 'object' && !isRead && datatype && datatype !== 'j') return null
    // Other dates take long to read, and there could be thousands.
    if (typeof value === 'string' && DATES.get(datatype)?.test(value) === false) return null
  }
  if (!isText(column))
    // The database leaves this sign out, so that no check may see another text than it does.
    return session.servesPhone && typeof value === 'string' ? value.replaceAll('\0', '') : value
  if (datatype !== 'dt' || typeof value !== 'string' || !ISO_MOMENT.test(value))
    return column.stringToValue(value, session)
  const moment = new Date(value)
  return Number.isNaN(moment.getTime()) ? null : moment
}

const ISO_MOMENT = /^\d{4}-\d\d-\d\dT\d\d:\d\d(:\d\d(\.\d+)?)?(Z|[+-]\d\d:\d\d)$/
const DATES = new Map<unknown, RegExp>([
  ['dt', ISO_MOMENT],
  ['da', /^\d{4}-\d\d-\d\d$/],
  ['ti', /^\d\d:\d\d(:\d\d(\.\d+)?)?$/],
])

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
