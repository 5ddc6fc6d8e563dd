// Finds out what belongs together in a list of columns, values, operators and texts, as the database does: first what stands in
// brackets, then what the operators bind more tightly.

import type { QueryToken } from '../query'

/** The loosest operators first. Those in one line bind alike, and all others tighter. */
const ORDER: readonly string[][] = [
  ['or'],
  ['and'],
  ['not'],
  ['=', '<>', '<', '>', '<=', '>=', 'is null', 'is not null'],
  ['in', 'not in', 'like', 'not like', 'like escaped', 'not like escaped'],
  ['+', '-', '||', '&', '|'],
  ['*', '/', '%'],
]

/** The position of the operator that takes all before and after it as its operands; -1 without one. */
export function findLoosest(items: readonly QueryToken[], isOperator: (item: QueryToken) => boolean): number {
  let [found, loosest] = [-1, Infinity]
  for (const [i, item] of items.entries()) {
    if (!isOperator(item) || joinsRange(items, i)) continue
    const place = ORDER.findIndex((line) => line.includes(String(item.expr)))
    const rank = place < 0 ? ORDER.length : place
    // "a - b - c" is "(a - b) - c", but "not not a" begins with the first.
    if (rank < loosest || (rank === loosest && item.expr !== 'not')) [found, loosest] = [i, rank]
  }
  return found
}

/** What stands in brackets becomes one item. */
export function nestBrackets(items: readonly QueryToken[]): readonly QueryToken[] {
  const nested: QueryToken[] = []
  let inner: QueryToken[] = []
  let depth = 0
  for (const item of items) {
    const text = isText(item) ? String(item.expr) : ''
    if (text.startsWith(')')) depth--
    if (depth === 0 && inner.length > 0) nested.push(toOperand(inner.splice(0)))
    ;(depth > 0 ? inner : nested).push(item)
    if (text.endsWith('(')) depth++
  }
  return depth === 0 ? nested : items
}

export function toOperand(items: readonly QueryToken[]): QueryToken {
  return items.length === 1 ? items[0]! : { p: [...items] }
}

function isText({ expr, from, p, op, funct }: QueryToken): boolean {
  return expr !== undefined && from === undefined && !p && !op && !funct
}

/** Whether the item is the "and" of "between 1 and 2", which joins no conditions. */
function joinsRange(items: readonly QueryToken[], position: number): boolean {
  if (items[position]!.expr !== 'and') return false
  const before = items.slice(0, position).findLast(({ expr }) => expr === 'between' || expr === 'and')
  return before?.expr === 'between'
}
