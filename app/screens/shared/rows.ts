// Shows documents in a list. Each one fills its own copy of an element.

import { Collection } from '../../../runtime'
import type { Document, DocumentClass, View } from '../../../runtime'

/** The list first makes elements for so many rows, and adds as many whenever the user comes near the end. */
interface ListOptions {
  readonly pageSize?: number
}

export function listOn<D extends Document, Element extends NonNullable<Collection<D>['template']>>(
  view: View,
  rowClass: DocumentClass<D>,
  template: Element,
  show: (row: D, element: Element) => void,
  options: ListOptions = {},
): Collection<D> {
  const rows = view.addPart(new Collection<D>(view, { ...options }))
  rows.setRowClass(rowClass)
  rows.onBind = () => {
    rows.template = template
  }
  rows.onRowComposition = show
  return rows
}

/**
 * Shows these documents in a list that somebody may be reading. Rows that were there before keep their elements, so that
 * the browser can hold them at their place.
 */
export function renewRows<D extends Document>(list: Collection<D>, documents: readonly D[]): void {
  const found = new Collection<D>(list.app, list.rowClass)
  for (const document of documents) found.add(document)
  if (list.innerCollection) {
    list.innerCollection.copyFromCollection(found, { fickle: true })
    list.updateElements()
  } else list.collection = found
}
