// The places of a list: `rows` has all rows in the order of the load, `uiRows` the visible ones as they are shown. Both also have
// places for rows that are known to exist but aren't loaded. They are undefined.

import type { DataRow } from '../dataRow'
import type { RowSet } from '../rowSet'

type Places = (DataRow | undefined)[]

/** How many loaded rows before the index aren't visible. */
export function invisibleBefore({ rows, uiRows }: RowSet, index: number): number {
  if (rows.length === uiRows.length) return 0
  let count = 0
  for (let i = 0; i < index; i++) if (rows[i]?.isVisible() === false) count++
  return count
}

/** Where a place in the list is among all rows. */
export function indexOf({ rows, uiRows }: RowSet, position: number): number {
  if (rows.length === uiRows.length) return position
  let index = position
  for (let i = 0; i <= index && i < rows.length; i++) if (rows[i]?.isVisible() === false) index++
  return index
}

/** Adds places for rows that aren't loaded yet. Without a value in each of them, a long array is slow. */
export function stretch(rows: Places, length: number): void {
  const { length: old } = rows
  if (length <= old) return
  rows.length = length
  rows.fill(undefined, old)
}

/** `hasPlace`: an empty one waits there for the row. Otherwise the rows from there on move. */
export function putInto(rows: Places, row: DataRow, index = rows.length, hasPlace = false): void {
  if (hasPlace && !rows[index]) rows[index] = row
  else rows.splice(index, 0, row)
}

/** Takes away so many free places from there on, and puts `count` others there. Rows in between come after them. */
export function replaceFree(rows: Places, start: number, free: number, count: number): void {
  stretch(rows, start)
  const others: Places = []
  let end = start
  for (let left = free; left > 0 && end < rows.length; end++) {
    const row = rows[end]
    if (row) others.push(row)
    else left--
  }
  // Most pages have just the places that they need, and a long list takes its time for a splice.
  if (others.length === 0 && end - start === count) return
  rows.splice(start, end - start, ...Array.from({ length: count }, () => undefined), ...others)
}
