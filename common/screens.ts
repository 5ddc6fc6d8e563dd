// What the session says of screens and the page, in the words that the renderer reads. The elements of a screen travel
// in shorter forms, which each half describes as it uses them.

/** Scripts, style sheets and pictures to load first, by address; addresses may be relative to the renderer's page. */
export type RequirementList = Record<string, Requirement>

export interface Requirement {
  /** "jc" a script, "cs" or "fo" a style sheet, "svg" or "sv" a picture sheet. */
  type: string
  name?: string
}

/** How a screen is shown. */
export interface ViewOptions {
  /** "popup" opens the screen inside a dialog. */
  mode?: string
  /** A dialog over a backdrop that dims the app and takes every press. */
  modal?: boolean
  /** A press outside the dialog asks the session to close it. */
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
  /** The side to stand on, the bottom without one. */
  position?: 'top' | 'right' | 'bottom' | 'left'
  whisker?: boolean
  whiskerSize?: number
  /** The distance from that element, besides the room for the whisker. */
  offset?: number
}

/**
 * An entry of the page's head. Its other fields are attributes of the element; "title" sets the page's title to `value`, and
 * the attributes of "html" are those of the whole page.
 */
export interface HeadEntry {
  /** The element's tag. */
  headType: string
  innerHTML?: string
  [attribute: string]: unknown
}

/** Which keys an element reports. */
export interface KeyEventOptions {
  /** "self", "app", "body" or the id of a node of the page. */
  target?: string
  type?: 'down' | 'up' | 'press'
  /** False takes the listeners of that type off the target. */
  enable?: boolean
  /** Names of the keys, separated by commas; "^" stands for Ctrl, "|" for Shift, "/" for Alt. All keys without it. */
  keys?: string
  capture?: boolean
  /** Reports the keys also while a field has the focus. */
  inputs?: boolean
  /** Keeps an accepted key from everybody else. */
  cancel?: boolean
}

/** What a renderer that joins a session may do, and what it hears and sees. */
export interface ClientSettings {
  /**
   * "ro": a guest can't change any field, but can press all buttons. Before its first wait, a handler can ask
   * `session.guests.isReader()` whether he has pressed. "rw": it can use the app like the owner.
   */
  clientRole: 'ro' | 'rw'
  /** What the owner and the guests send: "a" sound, "v" picture, both or nothing. */
  ownerStream: string
  guestStream: string
  ownerPeerId: string | undefined
  webRTCsettings: unknown
}

/** One choice of a select. */
export interface ListItem {
  /** The text shown. */
  n: string
  v: unknown
  /** Detail: a colour, an icon class, a unit, a short text. */
  d?: string
}

/** How a container places its children. */
export const LAYOUTS = ['horizontal', 'vertical', 'absolute', 'table'] as const
export type Layout = (typeof LAYOUTS)[number]

/** The class word of a page that waits for what it shows. */
export const FILLING = 'is-filling'
