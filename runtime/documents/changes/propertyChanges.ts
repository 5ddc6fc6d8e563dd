// What happens when a property gets a value, from the assignment to the elements of all rows that show the document.

import { compareValues } from '../../../common/values'
import type { RowValues } from '../../dataMaps/dataRow'
import { inBackground } from '../../errors/inBackground'
import type { Document } from '../document'
import { DocumentProperty } from '../documentProperty'
import { refreshRelated } from '../loading/relatedProperties'

/** `isTransient`: no lock is asked for, and the class's hook doesn't run. */
export function setValue(
  row: Document,
  name: string,
  value: unknown,
  convert: boolean,
  isTransient: boolean,
): void {
  const column = row.getSchema().columns.get(name)
  // Columns that a collection has added have their values in its row. All others have them in the document.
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
  // A value that is read through a relation isn't noted, since it changes with its key.
  if (!isTransient && !(isOwn && column.relatedDoc))
    for (const edits of document.intProps.edits ?? []) edits.noteValue(document, name, current)
  document.markAsChanged()
  refreshRelated(document, name)
  tellObservers(document, name, current)
}

/** Tells everybody who shows the property or follows its value. */
export function tellObservers(document: Document, name: string, before: unknown): void {
  document.updateUI((shown) => {
    shown.notifyChangeToParentObserver(name, before)
    shown.datamap?.updateElementsData(shown)
  })
}

/** `take` gives the document other values, without their hooks. Whoever follows one of them hears of it afterwards. */
export function takeOver(document: Document, take: () => void): void {
  const followed = isFollowed(document) ? document.schema.properties : []
  const before = followed.map(({ name }) => [name, document.getColumn(name)] as const)
  take()
  for (const edits of document.intProps.edits ?? []) edits.noteRead(document)
  for (const [name, value] of before)
    if (!compareValues(document.getColumn(name), value)) tellObservers(document, name, value)
}

function isFollowed(document: Document): boolean {
  const { observer } = document.app.application
  let isFound = false
  document.updateUI((shown) => {
    const { datamap } = shown
    isFound ||= observer.isObserved(shown)
    if (datamap) isFound ||= observer.isObserved(datamap) || datamap.outputElements.length > 0
  })
  return isFound
}

/** Whether the document may be changed. The hook runs afterwards, with the new value. */
function mayChange(document: Document, name: string): boolean {
  if (document.freezeEvents) return true
  if (document.onPropertyChanged) inBackground(document.app, () => document.onPropertyChanged?.(name))
  return document.getLock()
}

/** Takes the values of a database record, which have the right types. */
export function takeValues(row: Document, read: RowValues): void {
  row.intProps.values = read
  const { columns, properties } = row.schema
  // The columns after the properties belong to the list.
  if (columns.size > properties.length)
    for (const name of [...columns.keys()].slice(properties.length)) row.assignValue(name, read[name], false)
}
