// A container can be the box of a list: it asks for more rows as the user scrolls. A list that keeps elements only for the
// rows on the screen isn't built yet, nor does a list follow the current row: those properties are taken out here, and a
// list whose rows would stay out of reach says so.

import type { PropertySet } from '../../description'
import type { Element } from '../../element/element'

export const LIST_PROPERTIES = [
  'rowCount',
  'moreRows',
  'scrollDuration',
  'templateName',
  'position',
  'firstRec',
  'lastRec',
]
/** What can ask for more rows. */
export interface PagedList {
  showMoreRows?(lastId: unknown): void
}

export function takeListProperties(element: Element & PagedList, props: PropertySet): void {
  const { moreRows, rowCount } = props
  if (moreRows !== undefined) element.showMoreRows?.(moreRows)
  const isOutOfReach = Boolean(rowCount) || (Boolean(moreRows) && !element.showMoreRows)
  for (const name of LIST_PROPERTIES) delete props[name]
  if (!isOutOfReach) return
  const message = `${element.name}: this list can't load more rows yet (${rowCount ? 'rowCount' : 'moreRows'})`
  element.client.mainFrame.sendEvents([
    { id: 'onUpdateElementError', content: { id: element.id, error: { message } } },
  ])
}
