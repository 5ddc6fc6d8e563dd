// The two forms in which elements and screens are described: the design that the app writes, and the form that the
// renderer reads.

import type { AnimationDefinition } from '../../common/animations'
import type { RequirementList, ViewOptions } from '../../common/screens'
import type { RemElem } from './remElem'

/** CSS properties, in dashed or camel-case form. */
export type StyleRecord = Record<string, string | number>

/** A text with the id of its translation. Without an id, the translation has the design id of the element. */
export interface TranslatableEntry {
  t: string
  id?: string
}

/** The widget's class, in designs of a set that the runtime doesn't know by itself. */
export const widgetOfSet = Symbol('widget')

/** One element of a design. A name that begins with "&" holds a translatable text. */
export interface ElementDescription {
  /** The design id. Without one it is made of the names on the way to the element, joined by ".". */
  id?: string
  name?: string
  class?: string
  style?: Readonly<StyleRecord> | string
  children?: readonly ElementDescription[]
  /** Present on a nested screen, which `class` names. */
  child?: SubviewDescription
  /** For a design that is merged into another: the design id of the element that it changes. */
  oid?: string
  /** For such a design: its entries replace those of the element. */
  _xc?: boolean
  /** During development: its stack names the line where the design is written. */
  readonly _place?: Error
  readonly [widgetOfSet]?: typeof RemElem
  readonly [property: string]: unknown
}

/** How a nested screen differs from its own design. */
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

/** The options of a screen that opens: how it is shown, who has opened it, and whatever the screen itself needs. */
export interface OpenOptions extends ViewOptions {
  /** Id of the view whose `onBack` runs when this one closes. */
  owner?: string
  [name: string]: unknown
}
