// Lets a finger turn the pages of a container. Normally both pages follow the finger, and move on or back when it
// lifts. Some changes run as a whole as soon as the finger moves.

import type { AnimationDefinition } from '../../../common/animations'
import { onDrag } from '../../input/drag'
import type { Drag } from '../../input/drag'
import { move } from '../../browser/motion'
import type { AltContainer } from './altContainer'
import { overlap } from './pageChanges'

/** How far pages can be pulled beyond the last one, as a part of the container's size. */
const SLACK = 0.1
/**
 * Both pages are moved with the same duration and easing, so they stay side by side while they
 * close.
 */
const CLOSING = { duration: 250, easing: 'ease-out' }
/** Changes that run as a whole and don't follow the finger. */
const WHOLE_CHANGES: ReadonlySet<string> = new Set(['parallax', 'zoomout'])

interface MovingPage {
  node: HTMLElement
  /** The transformation that brings the page over the other one. */
  place: string
  /**
   * Pixels along the axis at offset 0: 0 for the current page, and the container's size, negative
   * on the way back, for its neighbour.
   */
  start: number
}

/**
 * What one gesture knows from its start to its release. The size is measured once, so pages keep
 * their distance while the finger moves.
 */
interface Swipe {
  from: number
  /** The page that comes next. Undefined before the first and after the last page. */
  to: number | undefined
  moving: MovingPage[]
  size: number
  offset: number
}

export function watchSwipes(pages: AltContainer, definition: AnimationDefinition): () => void {
  const { client, domObj } = pages
  const axis = definition.from === 'top' || definition.from === 'bottom' ? 'y' : 'x'
  const wayOf = ({ dx, dy }: Drag): number => (axis === 'x' ? dx : dy)
  const isWhole = WHOLE_CHANGES.has(definition.type)
  let swipe: Swipe | undefined
  return onDrag(client, isWhole ? client.root : domObj, {
    axis,
    start(drag) {
      // While endChange is set, a change still runs and a new drag is refused. The functions below
      // rely on a selected page being there.
      if (pages.endChange || pages.selectedPage === undefined) return false
      const isBack = wayOf(drag) > 0
      if (isWhole) turnAtOnce(pages, definition, isBack)
      else swipe = begin(pages, isBack, axis)
      // A whole change leaves swipe undefined, so the drag is declined and neither move nor end
      // has anything to do.
      return swipe !== undefined
    },
    move(drag) {
      if (swipe) follow(swipe, wayOf(drag), axis)
    },
    end({ speed }) {
      if (swipe) release(pages, swipe, axis, speed)
      swipe = undefined
    },
  })
}

function turnAtOnce(pages: AltContainer, definition: AnimationDefinition, isBack: boolean): void {
  const from = pages.selectedPage!
  const to = pages.nextPage(from, isBack)
  if (!pages.pages[to]) return
  // The turn is taken before its change is played. Where turn plays none, the selected page is
  // shown directly.
  pages.takeTurn(from, to)
  if (!pages.turn(from, to, definition)) pages.showSelected()
}

function begin(pages: AltContainer, isBack: boolean, axis: 'x' | 'y'): Swipe | undefined {
  const from = pages.selectedPage!
  const to = pages.nextPage(from, isBack)
  const current = pages.pageNode(from)
  if (!current) return undefined
  const size = axis === 'x' ? pages.domObj.clientWidth : pages.domObj.clientHeight
  const alone = { node: current, place: '', start: 0 }
  const next = pages.pages[to]
  if (!next) return { from, to: undefined, moving: [alone], size, offset: 0 }
  // The neighbour has to be displayed before its node is fetched and overlap can measure it.
  pages.showPage(next, true)
  const neighbour = pages.pageNode(to)
  if (!neighbour) {
    pages.showSelected()
    return undefined
  }
  // Overlap wants the earlier page first, which on the way back is the neighbour. The results are
  // then sorted back.
  const places = isBack ? overlap(neighbour, current) : overlap(current, neighbour)
  const [currentPlace, neighbourPlace] = isBack
    ? [places.later, places.earlier]
    : [places.earlier, places.later]
  const moving = [
    { node: current, place: currentPlace, start: 0 },
    { node: neighbour, place: neighbourPlace, start: isBack ? -size : size },
  ]
  return { from, to, moving, size, offset: 0 }
}

function follow(swipe: Swipe, way: number, axis: 'x' | 'y'): void {
  const { from, to, moving, size } = swipe
  // With no page to turn to, the page gives way by half and nothing limits it: 100 pixels of the
  // finger move it by 50.
  if (to === undefined) swipe.offset = Math.floor(way / 2)
  else {
    // For a container of 400 pixels, a move to a later page keeps the offset between about -440
    // and 40.
    const [least, most] = to > from ? [-1 - SLACK, SLACK] : [-SLACK, 1 + SLACK]
    swipe.offset = Math.min(Math.max(way, least * size), most * size)
  }
  for (const page of moving) page.node.style.transform = transformOf(page, swipe.offset, axis)
}

function release(pages: AltContainer, swipe: Swipe, axis: 'x' | 'y', speed: number): void {
  const { from, to, moving, size, offset } = swipe
  const isForward = to !== undefined && to > from
  // Makes way and speed positive in the direction of the turn: forward by -100 of 400 pixels is a
  // share of 0.25.
  const towards = isForward ? -1 : 1
  const isTurned = to !== undefined && pages.isEnough((towards * offset) / size, towards * speed)
  const target = isTurned ? (isForward ? -size : size) : 0
  const end = (): void => {
    // Each moving page calls this when it is done. The first call clears endChange, so later ones
    // do nothing and the turn is taken once.
    if (pages.endChange !== end) return
    pages.endChange = undefined
    for (const { node } of moving) node.style.transform = ''
    if (isTurned) pages.takeTurn(from, to)
    pages.showSelected()
  }
  pages.endChange = end
  for (const page of moving) {
    const frames = [offset, target].map((at) => ({ transform: transformOf(page, at, axis) })) as [
      { transform: string },
    ]
    move(page.node, frames, CLOSING, end)
  }
}

function transformOf({ place, start }: MovingPage, offset: number, axis: 'x' | 'y'): string {
  // A neighbour that starts at 400 stands at 250 when the offset is -150.
  const at = `${start + offset}px`
  return `${place} ${axis === 'x' ? `translate3d(${at}, 0px, 0px)` : `translate3d(0px, ${at}, 0px)`}`.trim()
}
