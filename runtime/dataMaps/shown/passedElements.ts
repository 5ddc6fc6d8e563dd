// Elements pass from record to record: when a list is sorted or loaded anew, and when a form shows another row. What
// somebody has typed for a record must not reach the next one.

import { compareValues, isNull } from '../../../common/values'
import { RemElem } from '../../view/remElem'
import type { DataRow } from '../dataRow'
import { writeValue } from './shownValue'

/**
 * The element shows another row than `former` from now on. `link`: the element by which the map knows it: the part of the
 * template, for a copy of it.
 */
export function passElement(element: RemElem, property: string, former: DataRow, link = element): void {
  if (element.reportOf(property) !== 'input') return
  element.clid?.delete(property)
  // The field may hold a text of which nobody knows yet. So it hears of that also when both rows have the same value.
  if (element.obs) element.app.elementChanges.add(element, 'dataTurn')
  const { dataTurn } = element
  // The page still shows what it did before that turn.
  if (dataTurn?.isSent === false) return
  element.dataTurn = {
    count: (dataTurn?.count ?? 0) + 1,
    isSent: false,
    change(name, value) {
      const present = presentRow(former)
      const column = present?.chgProp(link, name, value)
      const place = present?.map?.get(link.id)
      if (!present || !column || !(place instanceof RemElem)) return
      // Its user may want to type on, after what he has typed.
      writeValue(present, column, { element: place, property: name, style: false })
      place.focus()
    },
  }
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
