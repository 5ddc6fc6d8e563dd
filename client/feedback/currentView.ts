// Which screen the user looks at.

import type { Client } from '../client'
import { View } from '../view'

/** The screen that was opened last inside another one, or the first of all. */
export function currentViewId({ eleMap }: Client): string | undefined {
  const views = [...eleMap.values()].filter((object) => object instanceof View)
  return (views.findLast(({ parent }) => parent) ?? views[0])?.id
}
