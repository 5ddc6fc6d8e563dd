// Places a floating box beside an element. It takes the wanted side, or the opposite one if there is more room, and always stays
// on the screen. Where no side has room for it, it covers the element.

export const SIDES = ['top', 'right', 'bottom', 'left'] as const
export type Side = (typeof SIDES)[number]
export const OPPOSITE = { top: 'bottom', right: 'left', bottom: 'top', left: 'right' } as const

export interface Place {
  /** "auto" takes the side with the most room. */
  readonly side?: Side | 'auto'
  /** The edge that both have in common, or else the other one. Without one their middles are in line. */
  readonly align?: 'start' | 'end' | undefined
  /** Pixels between the two. Below 0 the box covers the element. */
  readonly distance?: number
}

export interface Placed {
  readonly side: Side
  /** Both from the corner of what holds the box. */
  readonly box: DOMRect
  readonly element: DOMRect
  /** There wasn't room enough on that side. */
  readonly covers: boolean
}

/** Pixels between the box and the edge of the screen. */
export const MARGIN = 8

export const isAside = (side: Side): boolean => side === 'left' || side === 'right'
const isBefore = (side: Side): boolean => side === 'left' || side === 'top'

export function moveBeside(
  reference: HTMLElement,
  node: HTMLElement,
  { side: wanted = 'bottom', align, distance = 0 }: Place,
): Placed {
  const { element, screen } = surroundings(reference, node)
  const { offsetWidth: width, offsetHeight: height } = node
  const edges = align ? ([align, align === 'start' ? 'end' : 'start'] as const) : [undefined]
  const spots = (wanted === 'auto' ? SIDES : [wanted, OPPOSITE[wanted]]).flatMap((side) =>
    edges.map((edge) => {
      const box = boxBeside(element, { width, height }, side, edge, distance)
      // Pixels between the box and that edge of the screen.
      return { side, box, room: (box[side] - screen[side]) * (isBefore(side) ? 1 : -1) }
    }),
  )
  const roomiest = spots.reduce((best, spot) => (spot.room > best.room ? spot : best))
  const fitting = spots.find(({ box }) => isInside(box, screen)) ?? spots.find(({ room }) => room >= 0)
  const { side, box, room } = (wanted !== 'auto' && fitting) || roomiest
  box.x = within(box.x, screen.left + MARGIN, screen.right - MARGIN - width)
  box.y = within(box.y, screen.top + MARGIN, screen.bottom - MARGIN - height)
  Object.assign(node.style, { left: `${box.x}px`, top: `${box.y}px` })
  return { side, box, element, covers: room < MARGIN }
}

/** The element and the screen, as the styles of the box measure them. */
function surroundings(reference: HTMLElement, node: HTMLElement): Record<'element' | 'screen', DOMRect> {
  // A popover lies over all, though Safari still names what is around it.
  const holder = (!node.popover && node.offsetParent) || document.documentElement
  const isFixed = getComputedStyle(node).position === 'fixed'
  const corner = isFixed ? new DOMRect() : holder.getBoundingClientRect()
  // Larger than 1 on an enlarged page. Older browsers measure there as styles do.
  const scale = node.currentCSSZoom ?? 1
  const measured = ({ x, y, width, height }: DOMRect): DOMRect =>
    new DOMRect((x - corner.x) / scale, (y - corner.y) / scale, width / scale, height / scale)
  const { offsetLeft, offsetTop, width, height } = visualViewport!
  return {
    element: measured(reference.getBoundingClientRect()),
    screen: measured(new DOMRect(offsetLeft, offsetTop, width, height)),
  }
}

function boxBeside(
  element: DOMRect,
  { width, height }: Pick<DOMRect, 'width' | 'height'>,
  side: Side,
  edge: Place['align'],
  distance: number,
): DOMRect {
  const next = (start: number, end: number, length: number): number =>
    isBefore(side) ? start - distance - length : end + distance
  const inLine = (start: number, end: number, length: number): number =>
    edge === 'start' ? start : edge === 'end' ? end - length : (start + end - length) / 2
  const [across, down] = isAside(side) ? [next, inLine] : [inLine, next]
  const x = across(element.left, element.right, width)
  return new DOMRect(x, down(element.top, element.bottom, height), width, height)
}

const isInside = (box: DOMRect, screen: DOMRect): boolean =>
  box.left >= screen.left && box.right <= screen.right && box.top >= screen.top && box.bottom <= screen.bottom

const within = (value: number, least: number, most: number): number => Math.max(least, Math.min(most, value))
