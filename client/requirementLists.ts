// What a whole description needs. Asked for together, before anything is built: a tree that had to wait half-way
// would be built twice.

import type { RequirementList } from '../common/screens'
import { isInsertEntry } from './description'
import type { ChildEntry, ElementDescription, ViewDescription } from './description'

export function requirementsOf(
  description: ElementDescription | ViewDescription,
): RequirementList | undefined {
  const found: RequirementList[] = []
  collect(description, found)
  return found.length > 0 ? Object.assign({}, ...found.reverse()) : undefined
}

function collect(entry: ChildEntry, found: RequirementList[]): void {
  const description = isInsertEntry(entry) ? entry.child : entry
  if (description.req) found.push(description.req)
  for (const child of childrenOf(description)) collect(child, found)
}

function childrenOf(description: ElementDescription | ViewDescription): readonly ChildEntry[] {
  const children = 'children' in description ? description.children : description.elements
  return Array.isArray(children) ? (children as ChildEntry[]) : []
}
