// What the application side says of a screen: descriptions of the elements and views to build, and changes to them.

import type { RequirementList, ViewOptions } from '../common/screens'

/** Properties to set, by name. Whoever handles one takes it out of the set; the rest goes to the page's node. */
export interface PropertySet {
  /** Which renderer a property's new value came from, by property name. */
  clid?: Record<string, string>
  [property: string]: unknown
}

/** One element to build. Beside these fields it holds the element's initial properties. */
export interface ElementDescription extends PropertySet {
  id: string
  name?: string
  /** The widget class's registered name. */
  class?: string
  /** Names of the events that the application side listens to: "onClick". */
  events?: string[]
  children?: ChildEntry[]
  req?: RequirementList
}

/** One view to build: a screen, a popup, or a view inside an element ("view" as type). */
export interface ViewDescription {
  id: string
  type?: 'view'
  elements?: ChildEntry[]
  options?: ViewOptions
  req?: RequirementList
}

/** A child with its place: before the sibling `sib`, else at the end. A view takes the id given here. */
export interface InsertEntry {
  child: ElementDescription | ViewDescription
  sib?: string | null
  id?: string
}

export type ChildEntry = ElementDescription | ViewDescription | InsertEntry

export function isInsertEntry(entry: ChildEntry): entry is InsertEntry {
  return 'child' in entry && typeof entry.child === 'object'
}

export function isViewDescription(entry: ElementDescription | ViewDescription): entry is ViewDescription {
  return entry.type === 'view'
}
