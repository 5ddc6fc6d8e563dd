// How elements and screens are described: once in the design that a screen is written in, once in the form that the
// renderer reads.

/** Scripts, style sheets and pictures to load first: address to its kind and name. */
export type RequirementList = Record<string, Requirement>

export interface Requirement {
  /** "jc" a script, "cs" a style sheet, "sv" a picture sheet. */
  type: string
  name: string
}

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
  animations?: string[]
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

/** How a screen is shown. */
export interface ViewOptions {
  /** "popup" opens the screen inside a dialog. */
  mode?: string
  /** A dialog over a backdrop that takes every press. */
  modal?: boolean
  /** A press outside the dialog closes it. */
  autoclose?: boolean
  /** Milliseconds until the renderer closes the dialog. */
  timeout?: number
  /** Sides to pin the dialog to ("bottomleft"), or lengths from the edges. */
  position?: string | Partial<Record<'top' | 'right' | 'bottom' | 'left', string>>
  /** The element beside which the dialog stands. */
  ref?: DialogReference
  /** Further class names of the dialog's backdrop. */
  extcls?: string
  width?: string | number
  height?: string | number
}

export interface DialogReference {
  id: string
  position?: 'top' | 'right' | 'bottom' | 'left'
  whisker?: boolean
  whiskerSize?: number
  offset?: number
}

/** What a screen is opened with: how it is shown, who opened it, and whatever the screen itself asks for. */
export interface OpenOptions extends ViewOptions {
  /** Id of the view whose `onBack` runs when this one closes. */
  owner?: string
  [name: string]: unknown
}
