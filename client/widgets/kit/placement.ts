// Places a floating box beside an element, with a pointer from the one to the other.

import { isAside, MARGIN, moveBeside, SIDES } from '../../browser/beside'
import type { Place, Placed } from '../../browser/beside'

export interface Beside extends Place {
  /** A node that points from the box to the element. */
  readonly pointer?: HTMLElement
}

export function placeBeside(
  reference: HTMLElement,
  box: HTMLElement,
  { pointer, ...place }: Beside = {},
): void {
  // The box may get its content only after this. It is placed before anybody sees it.
  queueMicrotask(() => {
    const placed = moveBeside(reference, box, place)
    if (pointer) point(pointer, placed)
  })
}

/** Moves a box from the middle of the screen to the sides that the text names, such as "bottomright". */
export function pinTo(sides: string, { style }: HTMLElement): void {
  for (const side of SIDES) if (sides.includes(side)) style.setProperty(`margin-${side}`, '0')
}

/** The pointer is drawn for a box below its element. For the other sides it is turned. */
const TURNS = { bottom: '', top: '180deg', left: '90deg', right: '-90deg' } as const

/** Moves the pointer along the edge of the box, to the middle of the element. */
function point(
  { style, offsetWidth: width, offsetHeight: height }: HTMLElement,
  { side, box, element, covers }: Placed,
): void {
  // A quarter turn leaves its middle where it is.
  const turned = isAside(side) ? (width - height) / 2 : 0
  const along = isAside(side)
    ? within(box.y, box.height, element.y + element.height / 2, width) + turned
    : within(box.x, box.width, element.x + element.width / 2, width)
  const left = isAside(side) ? (side === 'left' ? box.right : box.x - height) - turned : along
  const top = isAside(side) ? along : side === 'top' ? box.bottom : box.y - height
  Object.assign(style, { left: `${left}px`, top: `${top}px`, rotate: TURNS[side] })
  style.visibility = covers ? 'hidden' : ''
}

/** Where something of this size begins when its middle is there. It must not leave the box. */
function within(start: number, length: number, middle: number, size: number): number {
  return Math.max(start + MARGIN, Math.min(start + length - MARGIN - size, middle - size / 2))
}
