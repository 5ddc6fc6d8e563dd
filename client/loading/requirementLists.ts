// Collects the files that a whole description needs. All of them are loaded before anything is built. Otherwise a tree
// would be built in part, wait, and be built again.

import type { RequirementList } from '../../common/screens'
import { isInsertEntry } from '../element/description'
import type { ChildEntry, ElementDescription, ViewDescription } from '../element/description'
import type { WidgetRegistry } from '../widgetRegistry'

export function requirementsOf(
  description: ElementDescription | ViewDescription,
  widgets: WidgetRegistry,
): RequirementList | undefined {
  const found: RequirementList[] = []
  collect(description, found, widgets)
  return found.length > 0 ? Object.assign({}, ...found.reverse()) : undefined
}

function collect(entry: ChildEntry, found: RequirementList[], widgets: WidgetRegistry): void {
  const description = isInsertEntry(entry) ? entry.child : entry
  if (description.req) found.push(description.req)
  const widget = widgetOf(description)
  if (widgets.isMissing(widget)) found.push({ [`widget ${widget}`]: { type: 'widget', name: widget } })
  for (const child of childrenOf(description)) collect(child, found, widgets)
}

/** Descriptions use short names. */
function widgetOf(description: ElementDescription | ViewDescription): unknown {
  return 'class' in description ? description.class : 'c' in description ? description.c : undefined
}

function childrenOf(description: ElementDescription | ViewDescription): readonly ChildEntry[] {
  const children = 'children' in description ? description.children : description.elements
  return Array.isArray(children) ? (children as ChildEntry[]) : []
}
