// Takes taps only for what their user can have seen. He decides before his finger arrives, and meanwhile something else may have
// come there, or the same button may have got another label. So whatever he taps must have stood at that place for a while:
// `waitFor` says how long. Otherwise the tap does nothing.

import type { Client } from '../client'

/** Milliseconds from the decision to the tap. */
const DECISION = 400
/** The same for whoever removes one row after the other, and expects the next one there. A doubled tap is faster. */
const EXPECTATION = 250
/** The same for whoever reads what a list brings by itself. */
const READING = 1000
/** Milliseconds between two taps or presses of Enter that may have been meant for the same thing. */
const IMPATIENCE = 700
/** After so many milliseconds nobody means any more what was there. */
const MEMORY = 2500
/** Pixels within which two taps of a finger are at the same place. */
const NEAR = 12
/** Pixels beyond which a tap has nothing to do with the one before. */
const APART = 50
/** Milliseconds between two looks at a page that changes all the time. */
const LOOK_INTERVAL = 100
/** All that reacts to taps. */
const THING = '[click-delay], ion-backdrop'
const FIELDS = 'input, textarea, select, label'
/** A list whose rows come and go by themselves. */
const RENEWS = '[renews]'
/** Rows of a list that a data map fills. */
export const ROW = '[data-rows] > *'
const PRESSES = new Set(['Enter', ' '])

interface Place {
  readonly x: number
  readonly y: number
}

interface Thing {
  readonly node: Element
  /** The node may get another one, and then stands for another record. */
  readonly id: string | undefined
  /** What people read on it. */
  readonly text: string
}

interface Tap {
  readonly place: Place
  readonly time: number
  readonly meant: Thing
  /** After a tap on a row's "×" that has counted: how long the next row's must have stood there. */
  readonly next: number | undefined
}

/** What stood on the page until something was changed, or until a tap. */
interface Look {
  readonly time: number
  /** Where the tap was. Whoever taps elsewhere hasn't doubled it, and could see what lay below a menu. */
  readonly place?: Place | undefined
  things: readonly (Thing & { readonly box: DOMRect })[]
}

export class SeenTaps {
  private looks: Look[] = []
  /** When the whole page was last looked at. */
  private lookedAt = -Infinity
  private last: Tap | undefined
  private lastPress: { readonly time: number; readonly text: string } | undefined
  /** When the finger of the next tap has come down. */
  private touchedAt: number | undefined

  constructor(private readonly client: Client) {}

  watch(): void {
    const { root, mainFrame } = this.client
    // Whoever scrolls sees that everything in there moves.
    const forget = (scrolled: Node): void => {
      for (const look of this.looks)
        look.things = look.things.filter(({ node }) => node === scrolled || !scrolled.contains(node))
    }
    const check = (event: Event, isMeant: (target: Element) => boolean): void => {
      const { target } = event
      if (!(target instanceof Element) || !root.contains(target) || isMeant(target)) return
      // Taps that edit the screen don't press anything on it.
      if (mainFrame.isEditing()) return
      if (this.client.logcmd) console.log('<--', `${event.type} ignored: the page has just changed there`)
      event.preventDefault()
      event.stopImmediatePropagation()
    }
    const passive = { capture: true, passive: true }
    root.addEventListener('scroll', ({ target }) => forget(target as Node), passive)
    window.addEventListener('resize', () => forget(root))
    root.addEventListener('pointerdown', ({ timeStamp }) => (this.touchedAt = timeStamp), passive)
    // These come before everything else that listens.
    window.addEventListener(
      'click',
      (event) => check(event, (target) => this.isTapMeant(event, target)),
      true,
    )
    window.addEventListener(
      'keydown',
      (event) => {
        if (PRESSES.has(event.key)) check(event, (target) => this.isKeyMeant(event, target))
        // He has moved on, even from where nothing has the focus.
        else this.lastPress = undefined
      },
      true,
    )
  }

  /** Must be called before the application side changes the page. */
  look(): void {
    const time = performance.now()
    if (time - this.lookedAt < LOOK_INTERVAL) return
    this.lookedAt = time
    this.looks = this.looks.filter((look) => time - look.time < MEMORY)
    this.lookAt(this.client.root.querySelectorAll(THING))
  }

  private lookAt(nodes: Iterable<Element>, place?: Place): void {
    const things: Look['things'][number][] = []
    for (const node of nodes) {
      if (isSkipped(node)) continue
      const box = node.getBoundingClientRect()
      if (box.width > 0 && box.bottom > 0 && box.top < innerHeight)
        things.push({ ...this.describe(node), box })
    }
    this.looks.push({ time: performance.now(), place, things })
  }

  /** The box opens over whatever the user may be tapping. */
  noteSurprise(box: HTMLElement): void {
    const everywhere = new DOMRect(0, 0, innerWidth, innerHeight)
    const page = { node: this.client.root, id: 'page', text: '', box: everywhere }
    this.looks.push({ time: performance.now(), things: [page] })
    // The pointer shows that nothing can be pressed yet.
    box.style.pointerEvents = 'none'
    setTimeout(() => (box.style.pointerEvents = ''), DECISION)
  }

  private isTapMeant({ clientX: x, clientY: y, timeStamp: time }: MouseEvent, target: Element): boolean {
    // Those of keys and screen readers have no place, and keys have been checked already.
    if (!x && !y) return true
    const { touchedAt = time } = this
    this.touchedAt = undefined
    const place = { x, y }
    // Whoever taps a label presses its field, wherever that stands. A drawn line, as on a map, is wider than its box.
    if (target instanceof HTMLElement && !isInside(place, target.getBoundingClientRect())) return true
    const last = this.lastAt(place, time)
    const node = target.closest(THING)
    // A map, a link or the page itself. Only whoever has doubled his tap on what lay over it doesn't mean it. On a field, a tap
    // just moves the focus or ticks a box.
    if (!node) return !last || time - last.time >= IMPATIENCE || target.closest(FIELDS) !== null
    const thing = this.describe(node)
    // What he has tapped still waits for a script, so he sees nothing happen and taps again.
    if (last && isSame(last.meant, thing) && this.client.mainFrame.requirements.paused) {
      this.last = { ...last, time }
      return false
    }
    const list = node.closest(RENEWS)
    const other =
      this.otherAt(place, thing, touchedAt - this.waitFor(thing, last, time)) ??
      (list && this.otherAt(place, thing, touchedAt - READING, list))
    // Whoever has gone on to the next row without a pause needn't even see the one after it.
    const goesOn = last !== undefined && last.meant.id !== thing.id && time - last.time < DECISION
    const next = other ? last?.next : goesOn ? 0 : EXPECTATION
    this.last = { place, time, meant: other ?? thing, next }
    // A question closes by itself, and whoever has doubled his tap on "Ok" doesn't mean what lies below.
    if (!other) this.lookAt([node, ...node.querySelectorAll(THING)], place)
    return !other
  }

  /** How long a thing must have stood at its place to take a tap. `last`: the tap before, if it was there, too. */
  private waitFor(thing: Thing, last: Tap | undefined, time: number): number {
    if (!last) return DECISION
    const pause = time - last.time
    // Taps on "+" may be as quick as they like, unless something else has come since.
    if (isSame(last.meant, thing)) return Math.min(pause, DECISION)
    // The "×" that he has tapped has gone with its row, and the next one has come.
    const isNext = last.meant.text === thing.text && !this.client.eleMap.has(last.meant.id ?? '')
    if (isNext && last.next !== undefined && thing.node.closest(ROW)) return last.next
    // He may still mean what was there.
    return pause < IMPATIENCE ? MEMORY : DECISION
  }

  private lastAt(place: Place, time: number): Tap | undefined {
    const { last } = this
    const isHere = last && distance(place, last.place) < NEAR
    return isHere && time - last.time < MEMORY ? last : undefined
  }

  /** What has stood at that place instead of the thing, at any time since that moment. `list`: nothing else matters. */
  private otherAt(place: Place, thing: Thing, moment: number, list?: Element): Thing | undefined {
    for (const { time, place: tapped, things } of this.looks.toReversed()) {
      if (time < moment) return undefined
      if (tapped && distance(place, tapped) > APART) continue
      const there = things.filter(({ node, box }) => isInside(place, box) && (!list || list.contains(node)))
      if (there.length > 0 && !there.some((seen) => isSame(seen, thing))) return there.at(-1)
    }
    return undefined
  }

  private describe(node: Element): Thing {
    // The buttons that a swipe shows beside a row have no ids. The row has one.
    const named = node.closest(`[id], ${ROW}`)
    return { node, id: named?.id || named?.querySelector('[id]')?.id, text: this.textOf(node) }
  }

  /** On an element of the app, a clock may run or taps be counted. Suggested addresses and days of a month differ by their numbers. */
  private textOf(node: Element): string {
    const text = [node.textContent, node.getAttribute('title'), node.ariaLabel].join('\n')
    return this.client.eleMap.has(node.id) ? text.replace(/\d/g, '') : text
  }

  /** Keys press what has the focus, wherever that stands. */
  private isKeyMeant({ timeStamp: time }: KeyboardEvent, target: Element): boolean {
    const { lastPress: last } = this
    // Whoever writes presses nothing.
    const text = target.matches(':read-write') ? '' : this.textOf(target)
    const isMeant = text === '' || !last || time - last.time >= IMPATIENCE || last.text === text
    this.lastPress = { time, text: isMeant ? text : last.text }
    return isMeant
  }
}

/** Browsers don't lay out the rows far below in a long list. Old ones do, and have no such question. */
function isSkipped(node: Element): boolean {
  return 'checkVisibility' in node && !node.checkVisibility({ contentVisibilityAuto: true })
}

const distance = (one: Place, other: Place): number => Math.hypot(one.x - other.x, one.y - other.y)

const isSame = (seen: Thing, thing: Thing): boolean => seen.id === thing.id && seen.text === thing.text

function isInside({ x, y }: Place, { left, right, top, bottom }: DOMRect): boolean {
  return x >= left && x <= right && y >= top && y <= bottom
}
