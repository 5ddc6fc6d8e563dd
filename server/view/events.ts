// What the renderer tells of the user's actions.

/** Fields of a page event; an event that isn't a user's action on the page has none of them. */
export interface PageEvent {
  /** Id of the innermost node with an id. */
  target?: string
  /** Id of the innermost element, where `target` isn't one. */
  targetElement?: string
  relatedTarget?: string
  detail?: number
}

export interface ClickEvent extends PageEvent {
  x?: number
  y?: number
  offsetX?: number
  offsetY?: number
  clientX?: number
  clientY?: number
  pageX?: number
  pageY?: number
  screenX?: number
  screenY?: number
  layerX?: number
  layerY?: number
  button?: number
  which?: number
  ctrlKey?: boolean
  shiftKey?: boolean
  altKey?: boolean
  metaKey?: boolean
}

export interface KeyEvent extends PageEvent {
  key?: string
  keyCode?: number
  charCode?: number
  ctrlKey?: boolean
  shiftKey?: boolean
  altKey?: boolean
  metaKey?: boolean
  /** "keydown", "keyup" or "keypress". */
  type?: string
  /** Whether an input had the focus. */
  input?: boolean
}

/** A gesture carries the fields that its recogniser measures. */
export interface GestureEvent extends ClickEvent {
  type?: string
  isFinal?: boolean
  direction?: number
  deltaX?: number
  deltaY?: number
  velocityX?: number
  velocityY?: number
  scale?: number
  rotation?: number
  [measure: string]: unknown
}
