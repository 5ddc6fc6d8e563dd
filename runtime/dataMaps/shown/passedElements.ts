// Elements pass from record to record: when a list is sorted or loaded anew, and when a form shows another row. What
// somebody has typed for a record must not reach the next one.

import { compareValues, isNull } from '../../../common/values'
import { unwrap } from '../../view/elementWrapper'
import { RemElem } from '../../view/remElem'
import type { DataTurn } from '../../view/remElem'
import type { DataRow } from '../dataRow'
import { writeValue } from './shownValue'

/** Over a slow line, a change can come several turns late. */
const REMEMBERED = 5

/**
 * The element shows another row than `former` from now on. `link`: the element by which the map knows it: the part of the
 * template, for a copy of it.
 */
export function passElement(element: RemElem, property: string, former: DataRow, link = element): void {
  if (element.reportOf(property) !== 'input') return
  const turn = turnOf(element)
  // Nobody has seen the former one.
  if (!turn.isShown) return
  turn.earlier.set(turn.count, ({ name, value, isTyping }) => {
    const present = presentRow(former)
    const column = present?.chgProp(link, name, value)
    const place = present?.map?.get(link.id)
    if (!present || !column || !(place instanceof RemElem)) return
    writeValue(present, column, { element: place, property: name, style: false })
    const { cid, queue } = place.app
    if (isTyping) queue.forOne(cid, () => place.focus())
  })
  turn.earlier.delete(turn.count - REMEMBERED)
  turn.count++
  turn.isShown = false
}

/** Must be called when the element gets the value of its present row. Until then the page shows the one before. */
export function showTurn(element: RemElem, property: string): void {
  if (element.reportOf(property) !== 'input') return
  const turn = turnOf(element)
  if (turn.isShown) return
  turn.isShown = true
  const { clid, obs, app } = element
  clid?.clear()
  // The field may hold a text of which nobody knows yet. So it hears of that also when both rows have the same value.
  if (obs) app.elementChanges.add(unwrap(element), property)
}

/** The renderer hears of the first one, too. Otherwise a tap that is on its way when the element passes on would name none. */
function turnOf(element: RemElem): DataTurn {
  return (element.dataTurn ??= { count: 0, isShown: true, earlier: new Map() })
}

export function isSameRecord(row: DataRow, other: DataRow): boolean {
  if (row === other) return true
  const keys = [...(row.getSchema()?.columns.values() ?? [])].filter(({ pk }) => pk)
  return keys.length > 0 && keys.every(({ name }) => isSameKey(row.getColumn(name), other.getColumn(name)))
}

/** New rows may have no keys yet. */
function isSameKey(key: unknown, other: unknown): boolean {
  return !isNull(key) && compareValues(key, other)
}

/** The row that stands for the same record now: a load makes new ones. */
function presentRow(row: DataRow): DataRow | undefined {
  for (const present of row.datamap ?? []) if (isSameRecord(present, row)) return present
  return undefined
}
