// Documents as a table that spreadsheets open.

import { plainText } from '../../../common/texts'
import { isNull } from '../../../common/values'
import { FORMULA } from '../../dataMaps/mapCsv'
import type { Document } from '../../documents/document'
import type { DocumentProperty } from '../../documents/documentProperty'
import { writeValue } from './documentBody'
import type { OpenClass } from './openClasses'

/**
 * Writes documents as comma-separated lines that end in CR LF. Titles and rows are separate calls
 * that choose their columns in the same way, so they line up only when both get the same class and
 * the same selection. The byte order mark comes with the titles alone, so these go first and rows
 * may follow in several batches.
 */
const BYTE_ORDER_MARK = '\u{feff}'

export function writeTitles(open: OpenClass, select?: ReadonlySet<string>): string {
  return BYTE_ORDER_MARK + writeLine(columnsOf(open, select).map(({ name }) => name))
}

export function writeRows(rows: readonly Document[], open: OpenClass, select?: ReadonlySet<string>): string {
  const columns = columnsOf(open, select)
  return rows.map((row) => writeLine(columns.map((column) => valueOf(row, column)))).join('')
}

/**
 * The order is that of the class's properties, whatever order the program selected them in.
 */
function columnsOf({ properties }: OpenClass, select?: ReadonlySet<string>): DocumentProperty[] {
  return [...properties.values()].filter(({ name }) => !select || select.has(name))
}

function writeLine(values: readonly unknown[]): string {
  return `${values.map(writeCell).join()}\r\n`
}

/** Spreadsheets don't understand zones. They get the times of the town. */
function valueOf(row: Document, column: DocumentProperty): unknown {
  const value = row.getColumn(column.name)
  const { locale } = row.app
  // Null in a date column isn't a Date, so it goes the ordinary way and ends as an empty cell.
  if (column.datatype !== 'dt' || !(value instanceof Date)) return writeValue(value, column, row.app)
  return locale.moment(value).format('YYYY-MM-DD HH:mm:ss')
}

/**
 * The apostrophe comes before the quoting, so that it lands inside the quotes: =1+1, "x" becomes
 * "'=1+1, ""x""". Only strings get it; a negative number stays a number.
 */
function writeCell(value: unknown): string {
  if (isNull(value)) return ''
  const text = typeof value === 'string' && FORMULA.test(value) ? `'${value}` : plainText(value)
  return /[",\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text
}
