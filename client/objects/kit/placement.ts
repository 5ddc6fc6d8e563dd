// Puts a floating box beside what it belongs to: on the wanted side, on the opposite one if there is more room, and always
// inside the app.

import { computePosition, flip, offset, shift } from '@floating-ui/dom'
import type { Middleware, Placement, Rect } from '@floating-ui/dom'

export interface Beside {
  readonly side?: 'top' | 'right' | 'bottom' | 'left'
  /** In pixels; below 0 the box covers what it belongs to. */
  readonly distance?: number
  /** A node that points from the box to it. */
  readonly pointer?: HTMLElement
  /** Gets the side on which the box stands. */
  readonly onPlaced?: (side: Placement) => void
}

const MARGIN = 8

export function placeBeside(reference: HTMLElement, box: HTMLElement, options: Beside = {}): void {
  const { side = 'bottom', distance = 0, pointer, onPlaced } = options
  let target: Rect | undefined
  const remember: Middleware = {
    name: 'remember',
    fn({ rects }) {
      target = rects.reference
      return {}
    },
  }
  const middleware = [offset(distance), flip(), shift({ padding: MARGIN }), remember]
  computePosition(reference, box, { placement: side, middleware })
    .then(({ x, y, placement }) => {
      Object.assign(box.style, { left: `${x}px`, top: `${y}px` })
      const placed = { x, y, width: box.offsetWidth, height: box.offsetHeight }
      if (pointer && target) point(pointer, placement, placed, target)
      return onPlaced?.(placement)
    })
    .catch(reportError)
}

/** The pointer is drawn for a box below; it turns with the side. */
const TURNS: Readonly<Record<string, string>> = { bottom: '', top: '180deg', left: '90deg', right: '-90deg' }

/** From the edge of the box to the middle of what it belongs to. */
function point(
  { style, offsetWidth: width, offsetHeight: height }: HTMLElement,
  side: string,
  box: Rect,
  target: Rect,
): void {
  const isBeside = side === 'left' || side === 'right'
  const along = isBeside
    ? within(box.y, box.height, target.y + target.height / 2, height)
    : within(box.x, box.width, target.x + target.width / 2, width)
  const left = isBeside ? (side === 'left' ? box.x + box.width : box.x - width) : along
  const top = isBeside ? along : side === 'top' ? box.y + box.height : box.y - height
  Object.assign(style, { left: `${left}px`, top: `${top}px`, rotate: TURNS[side] ?? '' })
}

/** Where something of that size begins to have its middle there, without leaving the box. */
function within(start: number, length: number, middle: number, size: number): number {
  return Math.max(start + MARGIN, Math.min(start + length - MARGIN - size, middle - size / 2))
}
