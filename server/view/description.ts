// How elements and screens are described: once in the design that a screen is written in, once in the form that the
// renderer reads.

import type { AnimationDefinition } from '../../common/animations'
import type { RequirementList, ViewOptions } from '../../common/screens'

/** CSS properties, in dashed or camel-case form. */
export type StyleRecord = Record<string, string | number>

/** A text with its translation id; without an id the element's own design id counts. */
export interface TranslatableEntry {
  t: string
  id?: string
}

/** One element of a design. A name that begins with "&" holds a translatable text. */
export interface ElementDescription {
  /** Design id. Without one the names on the way to the element, joined by ".", are its id. */
  id?: string
  name?: string
  class?: string
  style?: Readonly<StyleRecord> | string
  children?: readonly ElementDescription[]
  /** Present on a nested screen, which `class` names. */
  child?: SubviewDescription
  /** In a design that is merged into another: the design id of the element that this one changes. */
  oid?: string
  /** In such a design: the entries here replace those of that element. */
  _xc?: boolean
  readonly [property: string]: unknown
}

/** What a design says of a nested screen: elements that differ from the screen's own design. */
export interface SubviewDescription {
  readonly elements?: readonly ElementDescription[]
  readonly req?: RequirementList
  readonly id?: string
  readonly name?: string
  readonly type?: 'view'
}

/** The design of a screen. */
export interface ViewDesign {
  id?: string
  /** The screen's name in the class registry. */
  name: string
  req?: RequirementList
  elements: readonly ElementDescription[]
}

/** An element as the renderer reads it: short property names, texts translated. */
export interface SentElement {
  id?: string
  /** Style entries. */
  s?: StyleRecord
  children?: (SentElement | SentView)[]
  /** Names of the events that have a handler. */
  events?: string[]
  animations?: (AnimationDefinition | string)[]
  req?: RequirementList
  [property: string]: unknown
}

export interface SentView {
  id: string
  req: RequirementList
  elements: (SentElement | SentView)[]
  type: 'view'
  options?: ViewOptions | undefined
}

/** What a screen is opened with: how it is shown, who opened it, and whatever the screen itself asks for. */
export interface OpenOptions extends ViewOptions {
  /** Id of the view whose `onBack` runs when this one closes. */
  owner?: string
  [name: string]: unknown
}
