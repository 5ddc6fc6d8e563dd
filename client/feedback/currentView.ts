// Which screen the user looks at.

import type { Client } from '../client'
import type { ClientObject } from '../commands/clientObject'
import type { View } from '../view'

/** The screen that was opened last inside another one, or the first of all. */
export function currentViewId({ eleMap }: Client): string | undefined {
  const views = [...eleMap.values()].filter(isView)
  return (views.findLast(({ parent }) => parent) ?? views[0])?.id
}

/** Also of a renderer in another window, which has classes of its own. */
function isView(object: ClientObject): object is View {
  return 'createElement' in object
}
