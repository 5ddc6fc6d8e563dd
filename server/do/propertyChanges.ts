// The road of a change: from the assignment of a property to the elements of all rows that show the document.

import { compareValues } from '../../common/values'
import type { RowValues } from '../data/dataRow'
import { inBackground } from '../session/inBackground'
import type { Document } from './document'
import { DocumentProperty } from './documentProperty'
import { refreshRelated } from './relatedProperties'

/** `isTransient`: nobody is asked, and the class's hook doesn't hear of it. */
export function setValue(
  row: Document,
  name: string,
  value: unknown,
  convert: boolean,
  isTransient: boolean,
): void {
  const column = row.getSchema().columns.get(name)
  // Values of columns that a collection has added belong to its row; everything else belongs to the document.
  const isOwn = column instanceof DocumentProperty
  const document = isOwn ? row.document : row
  const current = document.getColumn(name)
  if (compareValues(current, value)) return
  const original = document.getOriginalValue(name)
  document.assignValue(name, value, convert)
  if (!column) return
  if (isOwn) document.setOriginalValue(name, original)
  if (!isTransient && !mayChange(document, name)) {
    document.assignValue(name, current, false)
    if (isOwn) document.setOriginalValue(name, original)
    return
  }
  // What is read through a relation follows its key.
  if (!isTransient && !(isOwn && column.relatedDoc))
    for (const edits of document.intProps.edits ?? []) edits.noteValue(document, name)
  document.markAsChanged()
  refreshRelated(document, name)
  tellObservers(document, name, current)
}

/** Whoever shows the property or follows it. */
export function tellObservers(document: Document, name: string, before: unknown): void {
  document.updateUI((shown) => {
    shown.notifyChangeToParentObserver(name, before)
    shown.datamap?.updateElementsData(shown)
  })
}

/** The hook sees the new value; only a lock refuses it. */
function mayChange(document: Document, name: string): boolean {
  if (document.freezeEvents) return true
  if (document.onPropertyChanged) inBackground(document.app, () => document.onPropertyChanged?.(name))
  return document.getLock()
}

/** A record of the database, whose values have their types. */
export function takeValues(row: Document, read: RowValues): void {
  row.intProps.values = read
  const { columns, properties } = row.schema
  // Those behind the properties are the list's.
  if (columns.size > properties.length)
    for (const name of [...columns.keys()].slice(properties.length)) row.assignValue(name, read[name], false)
}
