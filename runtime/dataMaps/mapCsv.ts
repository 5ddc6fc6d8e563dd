// The rows of a map as CSV, for people who open it in a spreadsheet. Dates and numbers are written as people of the
// language write them.

import type { UnparseConfig } from 'papaparse'
import { plainText } from '../../common/texts'
import { Papaparse } from '../fs/papaparse'
import { Locale } from '../values/locale'
import { dataMapLists } from '../values/runtime'
import type { DataRow } from './dataRow'
import type { RowSet } from './rowSet'

export interface CsvOptions extends Omit<UnparseConfig, 'columns'> {
  /**
   * The language of dates and numbers. Without it, that of the session. Italian has "5.001" for 5001, which a program or a
   * spreadsheet of another language reads otherwise.
   */
  locale?: string
  /** All columns of the map, unless some are named. */
  columns?: readonly string[]
}

const DATES: ReadonlyMap<string, string> = new Map([
  ['da', 'L'],
  ['ti', 'LTS'],
  ['dt', 'L LTS'],
])
const NUMBERS: ReadonlySet<string> = new Set(['d', 'f', 'i', 'ai'])
/**
 * A spreadsheet would run such a text, which anybody may have typed. It gets an apostrophe. Behind "+" and "-" stand
 * telephone numbers and words, too, so these only count when something is called, or read from another file.
 */
export const FORMULA = /^(?:[=@\t\r]|[+-].*(?:[a-z][(|]|!\$?[a-z]|#\$))/is

/** A row that a paged map hasn't loaded is an empty line. */
export async function intoCSV(map: RowSet, options: CsvOptions = {}): Promise<string> {
  const { app, schema, rows } = map
  // Nobody would miss anything until there are more rows than one page has.
  if (
    map.dataPagingMode !== dataMapLists.dataPagingModes.none &&
    !map.pages.endBefore(map.pages.firstMissing)
  )
    app.dttobj.addWarning(
      map.pid ?? '',
      `${map.name ?? 'A list'} goes into CSV as far as it is loaded: loadNextPage() brings further rows`,
    )
  const { locale = app.locale.language, columns = [...(schema?.columns.keys() ?? [])], ...config } = options
  const formats = new Locale(app.locale.timeZone)
  formats.setLanguage(locale)
  const numbers = new Map(
    columns.map((name) => [name, numberFormat(formats.language, schema?.columns.get(name)?.scale)]),
  )
  const written = (row: DataRow, name: string): unknown => {
    const type = schema?.columns.get(name)?.datatype
    const value = type === undefined ? null : row.getColumn(name)
    if (value === null || value === undefined) return null
    if (value instanceof Uint8Array) return '[BLOB]'
    const date = DATES.get(type ?? '')
    if (date) return formats.moment(value as Date).format(date)
    if (NUMBERS.has(type ?? '')) return numbers.get(name)!.format(Number(value))
    return type === 'j' ? JSON.stringify(value) : plainText(value)
  }
  return Papaparse.unparse(
    { fields: [...columns], data: rows.map((row) => (row ? columns.map((name) => written(row, name)) : [])) },
    { quotes: true, delimiter: ';', escapeFormulae: FORMULA, ...config },
  )
}

/** Places on a map have more decimals than prices. */
function numberFormat(language: string | undefined, scale = 0): Intl.NumberFormat {
  // Otherwise some languages would group numbers only from five digits on.
  return new Intl.NumberFormat(language, { maximumFractionDigits: Math.max(3, scale), useGrouping: 'always' })
}
