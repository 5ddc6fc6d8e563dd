// Collects the files that a whole description needs. All of them are loaded before anything is built. Otherwise a tree
// would be built in part, wait, and be built again.

import type { RequirementList } from '../../common/screens'
import { isRecord } from '../../common/values'
import { isInsertEntry } from '../element/description'
import type { ChildEntry, ElementDescription, ViewDescription } from '../element/description'
import type { Client } from '../client'

export function requirementsOf(
  description: ElementDescription | ViewDescription,
  client: Client,
): RequirementList | undefined {
  const found: RequirementList[] = []
  collect(description, found, client)
  return found.length > 0 ? Object.assign({}, ...found.reverse()) : undefined
}

function collect(entry: ChildEntry, found: RequirementList[], client: Client): void {
  const description = isInsertEntry(entry) ? entry.child : entry
  if (description.req) found.push(description.req)
  const widget = widgetOf(description, client)
  if (client.widgets.isMissing(widget)) found.push({ [`widget ${widget}`]: { type: 'widget', name: widget } })
  for (const child of childrenOf(description)) collect(child, found, client)
}

/** Descriptions use short names. The frame of a popup view is a widget, too. */
function widgetOf(description: ElementDescription | ViewDescription, { dialogClass }: Client): unknown {
  if ('class' in description) return description.class
  if ('c' in description) return description.c
  return isRecord(description.options) && description.options.mode === 'popup' ? dialogClass : undefined
}

function childrenOf(description: ElementDescription | ViewDescription): readonly ChildEntry[] {
  const children = 'children' in description ? description.children : description.elements
  return Array.isArray(children) ? (children as ChildEntry[]) : []
}
