// Reads the short form of a search: "Nome like '%abc%'", "a=1 or b=2", "hidden".

import type { RowSet } from '../rowSet'
import type { FindFilter } from './find'

export type Comparator = '=' | 'like' | 'regexp'

/**
 * The first of these that occurs outside quotes divides the whole text, and the others then count
 * as plain characters: in "a=1,b=2 or c=3" the comma wins and " or " stays inside the second
 * condition.
 */
const SEPARATORS = [',', ' or ', ' and ']
const COMPARATORS: ReadonlyMap<string, Comparator> = new Map([
  [' like ', 'like'],
  [' regexp ', 'regexp'],
  ['=', '='],
])

/** States of a row that serve as columns in a search. */
export const ROW_STATES: ReadonlySet<string> = new Set([
  'inserted',
  'updated',
  'deleted',
  'hidden',
  'visible',
  'error',
])

export function isBooleanRowCol(map: RowSet, name: string): boolean {
  return ROW_STATES.has(name) || map.schema?.columns.get(name)?.datatype === 'b'
}

/** `forUpdate`: a state without a value then means "whether the row was found". */
export function parseFindExpression(map: RowSet, expression: string, forUpdate: boolean): FindFilter {
  const result: FindFilter = {}
  if (expression.trim() === '') return result
  // Quoted parts become underscores of the same length, so signs inside quotes divide nothing,
  // while positions found in `plain` still fit `expression`.
  const plain = expression.replaceAll(/"[^"]*"|'[^']*'/g, (quoted) => '_'.repeat(quoted.length))
  const separator = SEPARATORS.find((text) => plain.includes(text))
  if (separator === ' or ') result.op = 'or'
  for (const [start, end] of pieces(plain, separator)) {
    const condition = expression.slice(start, end)
    const masked = plain.slice(start, end)
    const [mark, comparator] = [...COMPARATORS].find(([text]) => masked.includes(text)) ?? []
    // The first comparator found stays for the whole search, since a filter holds a single `cmp`.
    if (comparator) result.cmp ??= comparator
    const at = mark === undefined ? condition.length : masked.indexOf(mark)
    const name = condition.slice(0, at).trim()
    result[name] = readValue(map, name, condition.slice(at + (mark?.length ?? 0)).trim(), forUpdate)
  }
  return result
}

/** Start and end of each condition. */
function pieces(text: string, separator = '\n'): [number, number][] {
  // "a=1 or b=2" gives [0, 3] and [7, 10], as the four characters of " or " are left out.
  let start = 0
  return text.split(separator).map((piece) => {
    const end = start + piece.length
    const bounds: [number, number] = [start, end]
    start = end + separator.length
    return bounds
  })
}

function readValue(map: RowSet, name: string, written: string, forUpdate: boolean): unknown {
  const text = /^(["']).*\1$/s.test(written) ? written.slice(1, -1) : written
  if (isBooleanRowCol(map, name)) {
    if (text === '' && !forUpdate) return true
    // In an update, null is what makes `find` mark all rows it visits with whether they were
    // found.
    return text === 'true' ? true : text === 'false' ? false : null
  }
  const column = map.schema?.columns.get(name)
  return column ? column.stringToValue(text, map.app) : text
}
