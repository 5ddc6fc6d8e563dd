// Puts a floating box beside what it belongs to: on the wanted side, on the opposite one if there is more room, and always
// inside the app.

import { arrow, computePosition, flip, offset, shift } from '@floating-ui/dom'
import type { Placement } from '@floating-ui/dom'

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
  const middleware = [offset(distance), flip(), shift({ padding: MARGIN })]
  if (pointer) middleware.push(arrow({ element: pointer, padding: MARGIN }))
  computePosition(reference, box, { placement: side, middleware })
    .then(({ x, y, placement, middlewareData }) => {
      Object.assign(box.style, { left: `${x}px`, top: `${y}px` })
      if (pointer) point(pointer, box, placement, { x, y, along: middlewareData.arrow })
      return onPlaced?.(placement)
    })
    .catch(reportError)
}

/** The pointer is drawn for a box below; it turns with the side. */
const TURNS: Readonly<Record<string, string>> = { bottom: '', top: '180deg', left: '90deg', right: '-90deg' }

function point(
  { style, offsetWidth: width, offsetHeight: height }: HTMLElement,
  box: HTMLElement,
  side: string,
  { x, y, along }: { x: number; y: number; along: { x?: number; y?: number } | undefined },
): void {
  const isBeside = side === 'left' || side === 'right'
  const left = isBeside ? (side === 'left' ? x + box.offsetWidth : x - width) : x + (along?.x ?? 0)
  const top = isBeside ? y + (along?.y ?? 0) : side === 'top' ? y + box.offsetHeight : y - height
  Object.assign(style, { left: `${left}px`, top: `${top}px`, rotate: TURNS[side] ?? '' })
}
