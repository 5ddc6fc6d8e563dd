// Places a floating box beside an element. It takes the wanted side, or the opposite one if there is more room, and
// always stays inside the app. Where no side has room for it, it covers the element.

import type { Middleware, Placement, Rect } from '@floating-ui/dom'

export interface Beside {
  readonly side?: 'top' | 'right' | 'bottom' | 'left'
  /** The edge that both have in common. Without one their middles are in line. */
  readonly align?: 'start' | 'end'
  /** Pixels between the two. Below 0 the box covers the element. */
  readonly distance?: number
  /** A node that points from the box to the element. */
  readonly pointer?: HTMLElement
  /** Called with the side on which the box stands. */
  readonly onPlaced?: (side: Placement) => void
}

const MARGIN = 8

export function placeBeside(reference: HTMLElement, box: HTMLElement, options?: Beside): void {
  place(reference, box, options).catch(reportError)
}

async function place(reference: HTMLElement, box: HTMLElement, options: Beside = {}): Promise<void> {
  const { computePosition, flip, offset, shift } = await import('../../browser/floating')
  const { side = 'bottom', align, distance = 0, pointer, onPlaced } = options
  let target: Rect | undefined
  const remember: Middleware = {
    name: 'remember',
    fn({ rects }) {
      target = rects.reference
      return {}
    },
  }
  const inside = shift({ padding: MARGIN, crossAxis: true })
  const middleware = [offset(distance), flip(), inside, remember]
  const { x, y, placement, middlewareData } = await computePosition(reference, box, {
    placement: align ? `${side}-${align}` : side,
    middleware,
  })
  Object.assign(box.style, { left: `${x}px`, top: `${y}px` })
  const placed = { x, y, width: box.offsetWidth, height: box.offsetHeight }
  if (pointer && target) {
    point(pointer, placement, placed, target)
    const moved = middlewareData.shift?.[isAside(placement) ? 'x' : 'y']
    pointer.style.visibility = moved ? 'hidden' : ''
  }
  onPlaced?.(placement)
}

const SIDES = ['top', 'right', 'bottom', 'left'] as const

/** Moves a box from the middle of the screen to the sides that the text names, such as "bottomright". */
export function pinTo(sides: string, { style }: HTMLElement): void {
  for (const side of SIDES) if (sides.includes(side)) style.setProperty(`margin-${side}`, '0')
}

/** The pointer is drawn for a box below its element. For the other sides it is turned. */
const TURNS: Readonly<Record<string, string>> = { bottom: '', top: '180deg', left: '90deg', right: '-90deg' }

const isAside = (side: string): boolean => side === 'left' || side === 'right'

/** Moves the pointer along the edge of the box, to the middle of the element. */
function point(
  { style, offsetWidth: width, offsetHeight: height }: HTMLElement,
  side: string,
  box: Rect,
  target: Rect,
): void {
  // A quarter turn leaves its middle where it is.
  const turned = isAside(side) ? (width - height) / 2 : 0
  const along = isAside(side)
    ? within(box.y, box.height, target.y + target.height / 2, width) + turned
    : within(box.x, box.width, target.x + target.width / 2, width)
  const left = isAside(side) ? (side === 'left' ? box.x + box.width : box.x - height) - turned : along
  const top = isAside(side) ? along : side === 'top' ? box.y + box.height : box.y - height
  Object.assign(style, { left: `${left}px`, top: `${top}px`, rotate: TURNS[side] ?? '' })
}

/** Where something of this size begins when its middle is there. It must not leave the box. */
function within(start: number, length: number, middle: number, size: number): number {
  return Math.max(start + MARGIN, Math.min(start + length - MARGIN - size, middle - size / 2))
}
