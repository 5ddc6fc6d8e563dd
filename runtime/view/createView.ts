// The factory of screens.

import type { Session } from './session'
import type { ElementDescription, OpenOptions } from './description'
import type { View, ViewClass } from './view'

/**
 * Runs both steps of a screen's construction. `definition`: for a nested screen, what the screen around it says of it.
 */
export function createView<V extends View>(
  viewClass: ViewClass<V>,
  session: Session,
  definition?: ElementDescription,
  options?: OpenOptions,
): V {
  const view = new viewClass(session)
  view.build(definition, options)
  return view
}
