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
