// Searches the loaded rows. It can also set values on them, for example to show the rows that fit and hide the others.

import { plainText } from '../../../common/texts'
import { isNull } from '../../../common/values'
import { DATA_TYPE_CLASSES } from '../../values/convert'
import type { RowSet } from '../rowSet'
import type { DataRow, RowValues } from '../dataRow'
import { isBooleanRowCol, parseFindExpression, ROW_STATES } from './findExpression'
import type { Comparator } from './findExpression'

/** Values by column or by row state: "inserted", "updated", "deleted", "hidden", "visible", "error". */
export type FindFilter = RowValues & {
  /** "or": one of the conditions is enough. */
  op?: string
  /** How texts are compared. */
  cmp?: Comparator
}

/** A state without a boolean is set on every row: true if the row was found, false if not. */
export type FindSetters = RowValues

export function find(map: RowSet, filter?: FindFilter | string, update?: FindSetters | string): DataRow[] {
  const {
    op,
    cmp = '=',
    ...wanted
  }: FindFilter = typeof filter === 'string' ? parseFindExpression(map, filter, false) : (filter ?? {})
  const {
    op: _op,
    cmp: _cmp,
    ...setters
  } = typeof update === 'string' ? parseFindExpression(map, update, true) : (update ?? {})
  const conditions = Object.entries(wanted)
  const isAny = op === 'or' && conditions.length > 0
  const isPlain = cmp === '=' && !isAny && Object.keys(setters).length === 0
  const indexed = isPlain ? map.rowMaps.find(wanted) : undefined
  if (indexed) return indexed

  const isOnlyOne = isPlain && hasWholeKey(map, wanted)
  const found: DataRow[] = []
  let isShownAnew = false
  for (const row of Array.from(wanted['visible'] === true ? map.uiRows : map.rows)) {
    if (!row) continue
    const fits = ([name, value]: [string, unknown]): boolean => matches(map, row, name, value, cmp)
    const isFound = isAny ? conditions.some(fits) : conditions.every(fits)
    if (isFound) found.push(row)
    if (isFound && isOnlyOne) break
    for (const [name, value] of Object.entries(setters)) {
      const wasHidden = row.hidden
      setOn(map, row, name, value, isFound)
      isShownAnew ||= row.hidden !== wasHidden
    }
  }
  if (isShownAnew) map.showFound()
  return found
}

function matches(map: RowSet, row: DataRow, name: string, value: unknown, comparator: Comparator): boolean {
  const column = map.schema?.columns.get(name)
  if (!column) return ROW_STATES.has(name) && stateOf(row, name) === value
  const current = row.getColumn(name)
  const kind = column.datatype && DATA_TYPE_CLASSES[column.datatype]
  if (kind === 'dateTime') return timeOf(current) === timeOf(value)
  if (kind !== 'text' || comparator === '=' || !current || !value) return current === value
  const [text, pattern] = [plainText(current), plainText(value)]
  return comparator === 'like' ? isLike(text, pattern) : matchesExpression(text, pattern)
}

function stateOf(row: DataRow, name: string): boolean {
  if (name === 'error') return row.hasErrors()
  if (name === 'visible') return row.isVisible()
  return row[name as 'inserted' | 'updated' | 'deleted' | 'hidden']
}

function setOn(map: RowSet, row: DataRow, name: string, value: unknown, isFound: boolean): void {
  const marksAll = typeof value !== 'boolean' && isBooleanRowCol(map, name)
  if (!marksAll && !isFound) return
  const given = marksAll ? isFound : value
  if (name === 'visible') row.hidden = given !== true
  else if (map.schema?.columns.has(name)) row.setValue(name, given)
  else if (name === 'inserted' || name === 'updated' || name === 'deleted' || name === 'hidden')
    row[name] = given === true
}

/** "%" at either end stands for any text. Capitals and small letters are the same. */
function isLike(text: string, pattern: string): boolean {
  const [whole, part] = [text.toLowerCase(), pattern.toLowerCase()]
  const [starts, ends] = [part.startsWith('%'), part.endsWith('%')]
  if (starts && ends) return whole.includes(part.slice(1, -1))
  if (starts) return whole.endsWith(part.slice(1))
  return ends ? whole.startsWith(part.slice(0, -1)) : text === pattern
}

/** People type these expressions. One that can't be read matches nothing. */
function matchesExpression(text: string, pattern: string): boolean {
  try {
    return new RegExp(pattern, 'i').test(text)
  } catch {
    return false
  }
}

function hasWholeKey(map: RowSet, filter: RowValues): boolean {
  const keys = (map.schema?.getColumns() ?? []).filter(({ pk }) => pk)
  return keys.length > 0 && keys.every(({ name }) => name in filter)
}

function timeOf(value: unknown): number | null {
  return isNull(value) ? null : value instanceof Date ? value.getTime() : Number.NaN
}
