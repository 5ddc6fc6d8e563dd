// Brings what a user enters in a list or form to the row that the element shows.

import { compareValues } from '../../../common/values'
import type { RemElem } from '../../view/remElem'
import { Input } from '../../view/widgets/input'
import type { DataColumn } from '../dataColumn'
import type { DataRow } from '../dataRow'
import { changeRecord, isReplaced } from '../shown/lateEdits'

/** Users can't write into these properties, but anybody can send what a renderer sends. */
const ONLY_SHOWN: ReadonlySet<string> = new Set(['innerText', 'innerHTML', 'src'])

export function takeEdit(
  row: DataRow,
  element: RemElem,
  property: string,
  value: unknown,
  isEcho: boolean,
): DataColumn | undefined {
  const { datamap } = row
  if (!datamap || ONLY_SHOWN.has(property)) return undefined
  // The link names the element of the template. The change comes from its copy in this row.
  const ids = new Set([element.id])
  for (const copies of [row.map, datamap.parent?.map])
    for (const [id, copy] of copies ?? []) if (copy === element) ids.add(id)
  for (const column of row.getSchema()?.columns.values() ?? []) {
    const link = datamap.columnsData
      .get(column.name)
      ?.elements.find((known) => !known.style && known.prop === property && ids.has(known.element.id))
    if (!link) continue
    const { name } = column
    const oldValue = row.getColumn(name)
    const newValue = column.stringToValue(value === '' ? null : value, row.app, { element })
    const isRead = newValue !== null || !isUnread(element, column, value)
    if (isReplaced(row)) {
      if (isEcho) return undefined
      // A tap that follows may still save this row.
      if (isRead) row.setValue(name, newValue, false)
      changeRecord(row, link.element, property, value)
      return undefined
    }
    // The row's own value, of which an empty text or none at all comes back as null. Nobody has chosen anything.
    if (isEcho && compareValues(oldValue === '' ? null : (oldValue ?? null), newValue)) return undefined
    if (!isRead) {
      // Its user sees that the row keeps what it has, once he leaves the field.
      const typed = element.clid?.get(property)
      if (typed) typed.isUnfinished = true
      row.updateElement()
      return column
    }
    // Most widgets don't check what their user enters. The error that they show is that of the old value, and goes with it.
    row.setError(!isEcho && element.reportOf('errorText') ? (element.errorText ?? '') : '', name)
    const isWaiting = datamap.rowUpdates.has(row)
    row.setValue(name, newValue, false)
    // A tap may follow at once. A row that has just been loaded still has the handlers of the former one.
    if (isWaiting) datamap.rowUpdates.hurry(row)
    datamap.fireOnValueChange(row, name, oldValue, newValue)
    return column
  }
  return undefined
}

/** Whether somebody has typed a text that is no number or date. Of a choice it means none. */
function isUnread(element: RemElem, { datatype }: DataColumn, value: unknown): boolean {
  if (typeof value !== 'string' || value.trim() === '' || datatype === 'j') return false
  return element instanceof Input && element.type !== 'select'
}
