// Makes the copy of a document and its children that a save works on. Hooks see and change the documents as they were
// when the save began, whatever the user does meanwhile. When the save fails, the copy is thrown away with all that
// hooks have done.

import { childCollections } from '../tree/childCollections'
import type { Collection } from '../collection'
import type { Document } from '../document'

export function copyForSave<D extends Document>(original: D): D {
  const copy = Object.create(Object.getPrototypeOf(original) as object) as D
  // The copy also gets what the app has added to the object itself.
  Object.assign(copy, original)
  const { values, originalValues, columnsErrors, ...state } = original.intProps
  copy.intProps = {
    ...state,
    values: { ...values },
    originalValues: originalValues && new Map(originalValues),
    columnsErrors: columnsErrors && new Map(columnsErrors),
    original,
    collections: undefined,
    changed: undefined,
    edits: undefined,
    waitingSessions: undefined,
    stopEvents: 0,
  }
  copy.uiProps = { hidden: original.uiProps.hidden }
  for (const [collection, { name }] of childCollections(original)) copyChildren(collection, copy, name)
  return copy
}

function copyChildren(source: Collection, parent: Document, name: string): void {
  const copy = parent.getColl(name)
  copy.searchOptions = source.searchOptions
  for (const [column, { filters }] of source.columnsData)
    copy.columnsData.get(column)?.filters.push(...filters)
  // Documents that only show here are saved with their own parent.
  for (const child of source) if (child.collection === source) copy.rows.push(copyChild(child, copy, parent))
  copy.uiRows = copy.rows.filter((child) => child?.isVisible())
  copy.loaded = source.loaded
}

function copyChild(original: Document, collection: Collection, parent: Document): Document {
  const copy = copyForSave(original)
  copy.parent = parent
  copy.collection = collection
  return copy
}
