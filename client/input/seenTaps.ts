// Takes taps only for what their user has seen. He decides before his finger arrives, and taps again when he is impatient.
// Meanwhile another button may have come under the finger, or the same one may have got another meaning. Such a tap does
// nothing.

import type { Client } from '../client'

/** Milliseconds from the decision to the tap. */
const DECISION = 400
/** The same for whoever removes one row after the other, and expects the next one at that place. A doubled tap is faster. */
const EXPECTATION = 250
/** Milliseconds from reading a row of a list that renews itself to the tap on it. */
const READING = 1000
/** Milliseconds between two taps or presses of Enter that may have been meant for the same thing. */
const IMPATIENCE = 700
/** Milliseconds after which even somebody who has tapped on and on has seen what stands there now. */
const PERSISTENCE = 2500
/** Pixels within which two taps of a finger are at the same place. */
const NEAR = 12
/** Milliseconds between two looks at a page that changes all the time. */
const LOOK_INTERVAL = 100
/** All that reacts to taps has this attribute. */
const TAPPABLE = '[click-delay]'
const THING = `${TAPPABLE}, [role=alertdialog], [role=dialog], [role=menu], ion-backdrop`
/** A page below the present one keeps its layout, though nobody sees it. Measuring it would make the browser lay it out anew. */
const HIDDEN = '[style*="display: none"]'
/** A list whose rows come and go by themselves. */
const RENEWS = '[renews]'
/** Rows of a list that a data map fills. Their buttons look all the same. */
export const ROW = '[data-rows] > *'
/** The way back on another page is another thing, too. */
const AROUND = `${THING}, ion-header`
/** Its numbers say what it does: "Bid 50". Other things only show them, as a card does with a clock that runs. */
const LABELLED = 'button:not(.item)'
/** The sign of what can't be tapped any more. */
const GONE = 'gone'
const PRESSES = new Set(['Enter', ' '])

interface Place {
  readonly x: number
  readonly y: number
}

/** What stands somewhere, as its user sees it. */
interface Sight {
  readonly node: Element | null
  /** Nothing where nothing can be tapped. */
  readonly sign: string
}

/** A tap, or without a place the press of a key, with what it was meant for. */
interface Press extends Sight {
  readonly place: Place | undefined
  readonly time: number
  /** When the thing that a series was meant for had gone. */
  readonly lostAt?: number
}

interface Seen extends Sight {
  readonly row: Element | null
  readonly box: DOMRect
}

/** What stood on the page until something was changed. */
interface Look {
  readonly time: number
  readonly things: readonly Seen[]
}

export class SeenTaps {
  private looks: Look[] = []
  private last: Press | undefined
  /** Those for which the present series of taps has counted since its last pause. */
  private readonly tappedRows = new Set<Element>()
  /** When the finger of the next tap has come down. */
  private touchedAt: number | undefined
  /** When boxes have opened over the page. */
  private readonly surprises = new WeakMap<Element, number>()

  constructor(private readonly client: Client) {}

  watch(): void {
    const { root } = this.client
    const forget = (): void => void (this.looks = [])
    const check = (event: MouseEvent | KeyboardEvent, isMeant: boolean): void => {
      // Taps that edit the screen don't press anything on it.
      if (isMeant || this.client.mainFrame.isEditing()) return
      event.preventDefault()
      event.stopImmediatePropagation()
    }
    const passive = { capture: true, passive: true }
    // Whoever scrolls sees that everything moves.
    root.addEventListener('scroll', forget, passive)
    window.addEventListener('resize', forget)
    // Whoever writes has seen where he is.
    root.addEventListener('input', () => (this.last = undefined), passive)
    root.addEventListener('pointerdown', ({ timeStamp }) => (this.touchedAt = timeStamp), passive)
    // These come before everything else that listens.
    window.addEventListener('click', (event) => check(event, this.isTapMeant(event)), true)
    window.addEventListener('keydown', (event) => check(event, this.isKeyMeant(event)), true)
  }

  /** Must be called before the application side changes the page. */
  look(): void {
    const time = performance.now()
    if (time - (this.looks.at(-1)?.time ?? -Infinity) < LOOK_INTERVAL) return
    const things: Seen[] = []
    for (const node of this.client.root.querySelectorAll(TAPPABLE)) {
      if (node.closest(HIDDEN) || isSkipped(node)) continue
      const box = node.getBoundingClientRect()
      if (box.width > 0 && box.bottom > 0 && box.top < innerHeight)
        things.push({ node, row: node.closest(ROW), box, sign: signOf(node) })
    }
    this.looks = [...this.looks.filter((look) => time - look.time < READING + DECISION), { time, things }]
  }

  /** `node`: it opens over what the user may be tapping. `box`: the part of it that he will see. */
  noteSurprise(node: HTMLElement, box: HTMLElement): void {
    this.surprises.set(node, performance.now())
    // The pointer shows that nothing can be pressed yet.
    box.style.pointerEvents = 'none'
    setTimeout(() => (box.style.pointerEvents = ''), DECISION)
  }

  private isTapMeant(event: MouseEvent): boolean {
    const { clientX: x, clientY: y, timeStamp: time, target } = event
    if (!this.isOwn(target)) return true
    // Those of keys and screen readers have no place, and keys have been checked already.
    if (!x && !y) return true
    const [place, thing] = [{ x, y }, target.closest(THING)]
    const isSeries = (earlier: Place | undefined): boolean => {
      if (!earlier) return false
      if (Math.hypot(x - earlier.x, y - earlier.y) < NEAR) return true
      return thing !== null && document.elementFromPoint(earlier.x, earlier.y)?.closest(THING) === thing
    }
    const sign = signOf(thing)
    const touchedAt = this.touchedAt ?? time
    this.touchedAt = undefined
    const press = { place, time, node: thing, sign }
    const { last } = this
    const goesOn = last !== undefined && time - last.time < PERSISTENCE && isSeries(last.place)
    // Some double all their taps, but then they pause.
    if (!goesOn || time - last.time > DECISION) this.tappedRows.clear()
    // After the second row without a pause he goes on with the next one, and needn't see it first.
    const isNext = this.tappedRows.size > 1
    const sawRowAt = touchedAt - (isNext ? 0 : goesOn ? EXPECTATION : DECISION)
    const row = target.closest(ROW)
    if (!this.isSameAsBefore(press, isSeries)) return false
    if (
      !this.isSurprised(event, target) &&
      this.hasSeen(place, press, touchedAt - DECISION) &&
      this.hasRead(place, thing, touchedAt - READING)
    ) {
      // His next tap may well be meant for the row that has come.
      if (!this.hasSeenRow(place, row, sawRowAt)) return false
      if (row) this.tappedRows.add(row)
      return true
    }
    // His next tap still means what he has seen, and that isn't there any more.
    this.last = { ...press, sign: GONE }
    return false
  }

  private isKeyMeant({ key, target, timeStamp: time }: KeyboardEvent): boolean {
    if (!this.isOwn(target)) return true
    if (PRESSES.has(key)) {
      const node = target.closest(THING)
      const press = { place: undefined, time, node, sign: signOf(node) }
      return this.isSameAsBefore(press, (earlier) => earlier === undefined)
    }
    // He has moved on.
    this.last = undefined
    return true
  }

  private isOwn(target: EventTarget | null): target is Element {
    return target instanceof Element && this.client.root.contains(target)
  }

  /** All presses of a quick series are meant for what the first one has found. */
  private isSameAsBefore(press: Press, isSeries: (earlier: Place | undefined) => boolean): boolean {
    const { last } = this
    this.last = press
    const isMore = last !== undefined && press.time - last.time < IMPATIENCE && isSeries(last.place)
    if (!isMore || isSame(press, last)) return true
    const { lostAt = press.time, node, sign } = last
    if (press.time - lostAt > PERSISTENCE) return true
    this.last = { ...press, node, sign, lostAt }
    return false
  }

  private isSurprised({ timeStamp }: Event, target: Element): boolean {
    for (let node: Element | null = target; node; node = node.parentElement)
      if (timeStamp - (this.surprises.get(node) ?? -Infinity) <= DECISION) return true
    return false
  }

  /** Whether this stood at that place when the user decided to tap there. Otherwise he has meant something else. */
  private hasSeen(place: Place, tapped: Sight, decidedAt: number): boolean {
    const there = this.thingsAt(place, decidedAt)
    return tapped.sign === '' || there.length === 0 || there.some((seen) => isSame(seen, tapped))
  }

  /** The same for rows, whose buttons look all the same. */
  private hasSeenRow(place: Place, row: Element | null, decidedAt: number): boolean {
    const there = this.thingsAt(place, decidedAt).filter((seen) => seen.row)
    return !row || there.length === 0 || there.some((seen) => seen.row === row)
  }

  /** Whether no other row of the same list stood there when the user began to read. */
  private hasRead(place: Place, thing: Element | null, readAt: number): boolean {
    const list = thing?.closest(RENEWS)
    if (!list) return true
    const rows = this.thingsAt(place, readAt).filter(({ node }) => list.contains(node))
    return rows.length === 0 || rows.some(({ node }) => node === thing)
  }

  private thingsAt(place: Place, moment: number): readonly Seen[] {
    const look = this.looks.find(({ time }) => time >= moment)
    return look?.things.filter(({ box }) => isInside(place, box)) ?? []
  }
}

/** Browsers don't lay out the rows far below in a long list. Old ones do, and have no such question. */
function isSkipped(node: Element): boolean {
  return 'checkVisibility' in node && !node.checkVisibility({ contentVisibilityAuto: true })
}

function isSame(earlier: Sight, now: Sight): boolean {
  if (earlier.sign === now.sign) return true
  if (earlier.node !== now.node || now.node?.matches(LABELLED)) return false
  return withoutNumbers(earlier.sign) === withoutNumbers(now.sign)
}

const withoutNumbers = (text: string): string => text.replace(/\d/g, '')

/**
 * What people read on it, and around it: the "+" of another product is another thing. Numbers around it may change, because
 * a tap on "+" does just that.
 */
function signOf(node: Element | null): string {
  if (!node) return ''
  const around = withoutNumbers(node.parentElement?.closest(AROUND)?.textContent ?? '')
  return [node.textContent, node.getAttribute('title'), node.ariaLabel, around].join('\n')
}

function isInside({ x, y }: Place, { left, right, top, bottom }: DOMRect): boolean {
  return x >= left && x <= right && y >= top && y <= bottom
}
