// The copy of a document and its children that a save works on. Hooks see and change the documents as they were when the
// save began, whatever their user does meanwhile; and when it fails, all that hooks have done goes with the copy.

import { childCollections } from './childCollections'
import { Collection } from './collection'
import type { Document } from './document'

export function copyForSave<D extends Document>(original: D): D {
  const copy = Object.create(Object.getPrototypeOf(original) as object) as D
  // With what the app has put on the document itself.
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
  const copy = new Collection(parent.app)
  parent.setColl(name, copy)
  copy.searchOptions = source.searchOptions
  for (const [column, { filters }] of source.columnsData)
    copy.columnsData.get(column)?.filters.push(...filters)
  // Those that only show here are saved where they belong.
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
