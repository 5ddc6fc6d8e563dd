// Descriptions of screens from the application side: elements and views to build, and changes to them.

import type { ReplacedEdit } from '../../common/protocol'
import type { RequirementList, ViewOptions } from '../../common/screens'

/**
 * Properties to set. Code that handles one removes it. The rest is assigned to the page's node. The records are plain,
 * and there are many of them, so loops over them use `for in`: it needs no list of the names.
 */
export interface PropertySet {
  /** For each property, the renderer from which its new value has come. */
  clid?: Record<string, string>
  /** For each property, the edit that its new value answers. */
  replaced?: Record<string, ReplacedEdit>
  [property: string]: unknown
}

/** An element to build. Further fields are its first properties. The application side sends some under short names. */
export interface ElementDescription extends PropertySet {
  id: string
  name?: string
  n?: string
  /** The widget class's registered name. */
  class?: string
  c?: string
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

/** A child and its place: before the sibling `sib`, or at the end. A view gets the id that stands here. */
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
