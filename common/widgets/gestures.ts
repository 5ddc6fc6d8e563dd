// Lets people drag, resize and drop other elements.

import { does, given, told } from '../widgetMembers'
import type { WidgetRows } from '../widgetTable'

interface Place {
  clientX0: number
  clientY0: number
  x0: number
  y0: number
}

interface Move extends Place {
  clientX: number
  clientY: number
  /** Since the notice before. The whole way is from `clientX0` to `clientX`. */
  dx: number
  dy: number
}

export interface DragNotice extends Place {
  draggedElementId: string
}

export interface DragMoveNotice extends Move {
  draggedElementId: string
  elementEnterId?: string
  elementLeaveId?: string
}

export interface DropNotice {
  dropzoneId: string
  draggedElementId: string
  dx?: number
  dy?: number
}

export interface ResizeNotice extends Partial<Move> {
  resizedElementId: string
  /** Only while the element is resized. */
  rect?: Box
  deltaRect?: Box
  edges?: Partial<Record<'top' | 'left' | 'bottom' | 'right', boolean>>
  /** The edge that moved last: 1 is the top, 2 the left, 3 the bottom, 4 the right one. */
  edge?: number
}

interface Box {
  left: number
  right: number
  top: number
  bottom: number
  width: number
  height: number
}

/** Points, areas or grids in the form of the library. */
const snap = given<readonly object[]>()
const grid = given<{ x?: number; y?: number; range?: number }>()
/** Which elements: the parent, its other children, the own children, all of the view, or those with a class word. */
const elements = given<'parent' | 'siblings' | 'children' | 'view' | (string & {})>()
const area = given<string | object>()

export const gestureWidgets = {
  Interactable: {
    tag: 'div',
    properties: {
      /** Those that the user can drag, and those that he can resize. Only a class word finds rows that a list gets later. */
      dragAcceptedElements: elements,
      resizeAcceptedElements: elements,
      /** The places on which he can drop them. */
      dropAcceptedElements: elements,
      /** "copy" leaves a copy at the start, "drag" draws the element to the places where it can be dropped. */
      dragType: { own: ['copy', 'drag', 'move'] },
      dragSnapTargets: snap,
      dragSnapGrid: grid,
      /** The id of an element, or an area. */
      dragRestriction: area,
      dragInertia: { own: 'flag' },
      dragAutoScroll: given<boolean | { container?: string; speed?: number; margin?: number }>(),
      dragAxis: { own: ['x', 'y'] },
      /** A class word of parts from which no drag starts. */
      dragIgnoreFrom: { own: 'text' },
      resizeSnapTargets: snap,
      resizeSnapGrid: grid,
      resizeEdges: given<Partial<Record<'top' | 'left' | 'bottom' | 'right', boolean>>>(),
      resizeRestriction: area,
      resizeInertia: { own: 'flag' },
      resizeAutoScroll: given<boolean | { container?: string; speed?: number; margin?: number }>(),
      resizeInvert: { own: ['none', 'negate', 'reposition'] },
      resizePreserveAspectRatio: { own: 'flag' },
      /** "pointer", "center", or the share that must lie over the place. */
      dropOverlap: given<'pointer' | 'center' | number>(),
    },
    events: {
      onDragStart: told<DragNotice>(),
      onDragMove: told<DragMoveNotice>(),
      onDragEnd: told<DragMoveNotice>(),
      onDragEnter: told<DropNotice>(),
      onDragLeave: told<DropNotice>(),
      onDropActivate: told<DropNotice>(),
      onDropDeactivate: told<DropNotice>(),
      onDropMove: told<DropNotice>(),
      /** The element stays where it was dropped. `undoMovement` takes it back. */
      onDrop: told<DropNotice>(),
      onResizeStart: told<ResizeNotice>(),
      onResizeMove: told<ResizeNotice>(),
      onResizeEnd: told<ResizeNotice>(),
    },
    methods: {
      moveElement: does<[id: string, dx: number, dy: number]>(),
      undoMovement: does<[id: string]>(),
      /** Moves the element under the drop to where the drag began. */
      swapElements: does<[draggedId: string, dropId: string]>(),
    },
  },
} as const satisfies WidgetRows
