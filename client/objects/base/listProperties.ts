// Makes a container the box of a list. It asks for more rows as the user scrolls, and keeps the current one in sight.
// Lists that only have elements for the rows on the screen aren't built yet; they log that their other rows can't be
// reached.

import type { PropertySet } from '../../description'
import type { Element } from '../../element/element'
import type { CurrentRow } from './currentRow'
import type { Scrolling } from './scrolling'

export const LIST_PROPERTIES = [
  'rowCount',
  'moreRows',
  'scrollDuration',
  'templateName',
  'position',
  'firstRec',
  'lastRec',
]

/** A node that can show the rows of a list. */
export interface ListBox {
  /** Asks for more rows when the user comes near the element with this id, which is the last one. */
  showMoreRows(lastId: unknown): void
  readonly currentRow: CurrentRow
  readonly scrolling: Scrolling
}

export function takeListProperties(element: Element & Partial<ListBox>, props: PropertySet): void {
  const { moreRows, rowCount, scrollDuration, templateName, position } = props
  if (moreRows !== undefined) element.showMoreRows?.(moreRows)
  if (scrollDuration && element.scrolling) element.scrolling.duration = Number(scrollDuration)
  if (typeof templateName === 'string' && element.currentRow) element.currentRow.rowName = templateName
  if (position !== undefined) element.currentRow?.follow(position === null ? null : Number(position))
  const isOutOfReach = Boolean(rowCount) || (Boolean(moreRows) && !element.showMoreRows)
  for (const name of LIST_PROPERTIES) delete props[name]
  if (!isOutOfReach) return
  const message = `${element.name}: this list can't load more rows yet (${rowCount ? 'rowCount' : 'moreRows'})`
  element.client.mainFrame.sendEvents([
    { id: 'onUpdateElementError', content: { id: element.id, error: { message } } },
  ])
}
