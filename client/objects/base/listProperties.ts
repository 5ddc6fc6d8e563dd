// A container can be the box of a list that shows a window of its rows or loads them page by page. That isn't built
// yet: the properties that ask for it are taken out here, and a list that needs it says so.

import type { PropertySet } from '../../description'
import type { Element } from '../../element'

export const LIST_PROPERTIES = [
  'rowCount',
  'moreRows',
  'scrollDuration',
  'templateName',
  'position',
  'firstRec',
  'lastRec',
]
/** Without these two working, rows of the list stay out of reach. */
const NEEDED = ['rowCount', 'moreRows']

export function takeListProperties(element: Element, props: PropertySet): void {
  const missing = NEEDED.filter((name) => props[name])
  for (const name of LIST_PROPERTIES) delete props[name]
  if (missing.length === 0) return
  const message = `${element.name}: lists can't load more rows yet (${missing.join(', ')})`
  element.client.mainFrame.sendEvents([
    { id: 'onUpdateElementError', content: { id: element.id, error: { message } } },
  ])
}
