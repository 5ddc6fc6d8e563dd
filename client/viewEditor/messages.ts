// What the editor tells the development environment, and what it asks.

/** What a gesture did, with its kind in `c`. Nodes are given as they are: both pages have the same origin. */
export interface EditorMessage {
  readonly c: string
  /** The id of an element, or of its node where the message says so. */
  readonly id?: string
  readonly [field: string]: unknown
}

/** The drop position relative to the target: left of it, above, inside, below, right of it. */
export type DropPosition = -2 | -1 | 0 | 1 | 2

export type DropEffect = 'none' | 'copy' | 'move' | 'link'

/** The development environment, as the editor sees it. */
export interface EditProxy {
  appCmd(messages: readonly EditorMessage[]): void
  /** `operation`: 1 for a new element from the tool box, 2 for one that moves. `sourceId`: null for a drag from elsewhere. */
  isObjectDraggable(
    operation: 1 | 2,
    targetId: string,
    position: DropPosition,
    sourceId: string | null,
    ctrl: boolean,
    alt: boolean,
    shift: boolean,
  ): DropEffect
  /** What the application side has set on an element. */
  propertyOf(id: string, name: string): unknown
  /** A screen has opened while the editor was on. */
  onOpenView(): void
}

/** The kinds of data that a drag carries. */
export const dragData = {
  /** Ids of elements, parted by blanks. */
  elements: 'objid',
  /** The id of a tool of the environment's tool box. */
  tool: 'tooldrop',
  /** Plan mode: the node's id of a widget, or the environment's name for a new one. */
  widget: 'rootwidgetdrag',
  /** The same for a part of a widget. */
  part: 'secondarywidgetdrag',
  /** "true" when that part stands on the screen already. */
  isPresent: 'alreadypresentsubwidget',
} as const

/** The modifier keys of a gesture. */
export function keysOf(event: MouseEvent | KeyboardEvent): { alt: boolean; ctr: boolean; sht: boolean } {
  return { alt: event.altKey, ctr: event.ctrlKey || event.metaKey, sht: event.shiftKey }
}
