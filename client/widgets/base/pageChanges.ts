// The ways in which one page replaces another.

import { animate } from '../../browser/motion'
import type { Motion, Styles } from '../../browser/motion'

type Frames = readonly [Styles, Styles]

/** The change to a later page. The way back is the same change backwards. */
interface PageChange {
  earlier: Frames
  later: Frames
  /** The class of the page that lies above the other one. */
  above?: { earlier?: string; later?: string }
  /** The class of the node around the pages. */
  around?: string
}

interface Size {
  width: number
  height: number
}

/** Two pages. Both are displayed during the change. */
export interface PagePair {
  earlier: HTMLElement
  later: HTMLElement
  holder: HTMLElement
}

const at = (x: string, y = '0px'): Styles => ({ transform: `translate3d(${x}, ${y}, 0px)` })
const turned = (angle: string): Styles => ({ transform: angle, backfaceVisibility: 'hidden' })
const HERE = at('0px')

const CHANGES: ReadonlyMap<string, (size: Size) => PageChange> = new Map<string, (size: Size) => PageChange>([
  ['slide', ({ width }) => ({ earlier: [HERE, at(`${-width}px`)], later: [at(`${width}px`), HERE] })],
  [
    'vertical',
    ({ height }) => ({ earlier: [HERE, at('0px', `${-height}px`)], later: [at('0px', `${height}px`), HERE] }),
  ],
  [
    'flip',
    () => ({
      earlier: [turned('rotateY(0deg)'), turned('rotateY(-180deg)')],
      later: [turned('rotateY(180deg)'), turned('rotateY(0deg)')],
      around: 'altcontainer-deep',
    }),
  ],
  [
    'vflip',
    () => ({
      earlier: [turned('rotateX(0deg)'), turned('rotateX(180deg)')],
      later: [turned('rotateX(-180deg)'), turned('rotateX(0deg)')],
      around: 'altcontainer-deep',
    }),
  ],
  [
    'parallax',
    ({ width }) => ({
      earlier: [
        { ...HERE, filter: 'brightness(100%)' },
        { ...at('-33%'), filter: 'brightness(90%)' },
      ],
      later: [
        { ...at(`${width}px`), opacity: '0.9' },
        { ...HERE, opacity: '1' },
      ],
      above: { later: 'altcontainer-parallax-page' },
    }),
  ],
  [
    'zoomout',
    () => ({
      earlier: [HERE, at('-100%')],
      later: [
        { transform: 'scale(0.8)', opacity: '0.9', filter: 'brightness(90%)' },
        { transform: 'scale(1)', opacity: '1', filter: 'brightness(100%)' },
      ],
      above: { earlier: 'altcontainer-page-above' },
    }),
  ],
])

const FADE: PageChange = {
  earlier: [
    { ...HERE, opacity: '1' },
    { ...HERE, opacity: '0' },
  ],
  later: [
    { ...HERE, opacity: '0' },
    { ...HERE, opacity: '1' },
  ],
}

/** Starts the change and gives a function that ends it at once. `onEnd` is called in either case. */
export function changePages(
  { earlier, later, holder }: PagePair,
  { type, isBack, ...motion }: Motion & { type: string; isBack: boolean },
  onEnd: () => void,
): () => void {
  const size = { width: holder.clientWidth, height: holder.clientHeight }
  const change = CHANGES.get(type)?.(size) ?? FADE
  const places = overlap(earlier, later)
  const marks = [
    [holder, 'altcontainer-changing'],
    [holder, change.around],
    [earlier, change.above?.earlier],
    [later, change.above?.later],
  ] as const
  for (const [node, mark] of marks) if (mark) node.classList.add(mark)
  const play = (node: HTMLElement, place: string, frames: Frames): Animation => {
    const placed = frames.map((styles) => ({ ...styles, transform: `${place} ${styles.transform}`.trim() }))
    return animate(node, isBack ? placed.reverse() : placed, motion)
  }
  const animations = [play(earlier, places.earlier, change.earlier), play(later, places.later, change.later)]
  let hasEnded = false
  const end = (): void => {
    if (hasEnded) return
    hasEnded = true
    for (const animation of animations) animation.cancel()
    for (const [node, mark] of marks) if (mark) node.classList.remove(mark)
    onEnd()
  }
  Promise.all(animations.map(({ finished }) => finished)).then(end, end)
  return end
}

/**
 * The movements that bring each page to the place that it has when the other one is hidden. While both are displayed,
 * one may stand below the other.
 */
export function overlap(earlier: HTMLElement, later: HTMLElement): { earlier: string; later: string } {
  const [first, second] = [earlier.getBoundingClientRect(), later.getBoundingClientRect()]
  // The pages already lie upon each other. Measuring further would take a frame.
  if (first.left === second.left && first.top === second.top) return { earlier: '', later: '' }
  const alone = (node: HTMLElement, other: HTMLElement): DOMRect => {
    const { display } = other.style
    other.style.display = 'none'
    const place = node.getBoundingClientRect()
    other.style.display = display
    return place
  }
  const way = (from: DOMRect, to: DOMRect): string =>
    `translate3d(${to.left - from.left}px, ${to.top - from.top}px, 0px)`
  return { earlier: way(first, alone(earlier, later)), later: way(second, alone(later, earlier)) }
}
