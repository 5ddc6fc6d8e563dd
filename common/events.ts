// What the renderer reports when the user does something.

/** The fields of a page event. They are missing where no action of the user has caused the event. */
export interface PageEvent {
  /** Id of the innermost node that has one. */
  target?: string
  /** Id of the innermost element, where `target` is another node. */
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
  /** On the picture of a slider with zoom: the place in the picture's own pixels. */
  imageX?: number
  imageY?: number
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

/** A gesture. It also has the fields that its recogniser measures. */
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

/** The indexes of the two pages. The first selection has no old one. */
export interface PageChange {
  oldPage?: number
  newPage: number
}
