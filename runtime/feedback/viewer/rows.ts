// Shows documents in a list of the trace viewer. Each one fills its own copy of an element.

import { Collection } from '../../documents/collection'
import type { Document } from '../../documents/document'
import type { DocumentClass } from '../../documents/documentClass'
import type { View } from '../../view/view'

/** The list makes further rows when somebody scrolls there. */
const ROWS_AT_ONCE = 50

export function rowsOn<D extends Document, Element extends NonNullable<Collection<D>['template']>>(
  view: View,
  rowClass: DocumentClass<D>,
  template: Element,
  show: (row: D, element: Element) => void,
): Collection<D> {
  const rows = view.addPart(new Collection<D>(view, { pageSize: ROWS_AT_ONCE }))
  rows.setRowClass(rowClass)
  rows.onBind = () => {
    rows.template = template
  }
  rows.onRowComposition = show
  return rows
}
