// An item that the user slides aside to reach the options behind it. When he has slid it far enough it stays open, and
// at the very end it takes the default option. A long press, or the key for the context menu, shows the same options in
// a sheet.

import { animate, move, onDrag } from '../../widget'
import type { Client, Drag } from '../../widget'
import { haptic } from '../kit/haptic'
import { showActionSheet } from './popups/actionSheet'
import type { IonSwipe, Side } from './swipe'
import { iconNameOf } from './swipeOptions'

/** When the default option is about to be taken, and when no more. */
const SNAP = { duration: 200 }
const GLIDE = { duration: 300, easing: 'cubic-bezier(0.36, 0.66, 0.04, 1)' }
/** Pixels in a millisecond. In a faster movement only the direction counts. */
const FAST = 0.2
const LONG_PRESS = 600
/** Milliseconds of it that are left for what the finger has done meanwhile. */
const LATE = 50
const LIFTS = ['pointerup', 'pointercancel'] as const
/** Even a finger that holds still moves by so many pixels. */
const STILL = 8
/** Pixels beyond the limit that the item must be slid to take the default option, and back again to leave it. */
const SLACK = 20
/** Milliseconds. The default option is only taken when the user could see for so long that it would be. */
const SEEN = 200

interface Offered {
  strip: IonSwipe
  at: number
}

export class Sliding {
  readonly strips: IonSwipe[] = []
  /** The distance of the item from its place, in pixels to the right. */
  private place = 0
  private openSide: Side | undefined
  private armed: { since: number; farthest: number } | undefined
  private limit = 0
  private stopWatching: (() => void) | undefined
  private longPress: ReturnType<typeof setTimeout> | undefined

  constructor(
    private readonly client: Client,
    /** Contains the item and its options. */
    private readonly root: HTMLElement,
    private readonly item: () => HTMLElement,
  ) {
    let start = 0
    let side: Side = 'right'
    onDrag(client, root, {
      axis: 'x',
      start: ({ dx }) => {
        side = this.openSide ?? (dx < 0 ? 'right' : 'left')
        if (!this.openSide && this.width(side) === 0) return false
        start = this.place
        this.uncover(side)
        this.limit = Math.max(this.width(side) + SLACK, root.offsetWidth / 2 - SLACK)
        return true
      },
      move: ({ dx, event }) => this.follow(side, start + dx, event.timeStamp),
      end: (drag) => this.release(side, drag),
    })
    root.addEventListener('pointerdown', (press) => this.awaitLongPress(press))
    root.addEventListener('contextmenu', (event) => {
      const isByKey = event.button !== 2 && event.pointerType !== 'touch'
      const options = isByKey ? this.allOptions() : this.heldOptions()
      if (options.length === 0) return
      event.preventDefault()
      this.offer(options)
    })
  }

  /** Keys reach the item although a press on it does nothing else: Enter shows the options. */
  makeReachable(): void {
    const item = this.item()
    if (item.tabIndex >= 0) return
    item.tabIndex = 0
    item.ariaHasPopup = 'menu'
    item.addEventListener('keydown', (event) => {
      if (event.target !== item || (event.key !== 'Enter' && event.key !== ' ')) return
      event.preventDefault()
      this.offer(this.allOptions())
    })
  }

  open(side: Side): void {
    if (this.openSide) return
    this.uncover(side)
    this.settle(side)
  }

  close(): void {
    this.settle(undefined)
  }

  /** Other options may need more room, or less. */
  fitOptions(): void {
    const { openSide } = this
    const width = openSide ? this.width(openSide) : 0
    if (openSide && width > 0) this.placeAt(openSide, width)
    else if (openSide) this.close()
  }

  /** Shows the options of this side behind the item. */
  private uncover(side: Side): void {
    const { classList } = this.root
    classList.remove('active-options-left', 'active-options-right')
    classList.add('active-slide', `active-options-${side}`)
  }

  private visible(side: Side): IonSwipe[] {
    return this.strips.filter((strip) => strip.isUsed && strip.side === side)
  }

  private width(side: Side): number {
    // Hidden options have no width.
    const isShown = this.root.classList.contains('active-slide')
    this.root.classList.add('active-slide')
    const width = this.visible(side).reduce((sum, strip) => sum + strip.width(), 0)
    this.root.classList.toggle('active-slide', isShown)
    return width
  }

  private follow(side: Side, to: number, time: number): void {
    const [before, wasArmed] = [this.place, this.armed !== undefined]
    const width = this.width(side)
    const way = Math.max(side === 'right' ? -to : to, 0)
    const strip = this.visible(side).find(({ defaultButton }) => defaultButton)
    if (strip) this.arm(side, way, time)
    // After the last option, the item moves only half as far as the finger.
    const free = strip || way <= width ? way : width + (way - width) / 2
    this.placeAt(side, this.armed ? this.root.offsetWidth * 0.95 : free)
    // It goes on to follow the finger on its way.
    if (wasArmed !== (this.armed !== undefined))
      animate(this.item(), [{ transform: `translateX(${before}px)` }, {}], SNAP)
  }

  private arm(side: Side, way: number, time: number): void {
    const { armed } = this
    if (armed) {
      armed.farthest = Math.max(armed.farthest, way)
      if (way > armed.farthest - SLACK) return
      this.armed = undefined
    } else {
      if (way <= this.limit + SLACK) return
      this.armed = { since: time, farthest: way }
    }
    this.root.classList.toggle(`active-swipe-${side}`, this.armed !== undefined)
    haptic(this.client, { type: '>m' })
  }

  private release(side: Side, { speed, event }: Drag): void {
    const { armed } = this
    this.armed = undefined
    this.root.classList.remove('active-swipe-left', 'active-swipe-right')
    const opening = side === 'right' ? -speed : speed
    const isOpen = Math.abs(speed) > FAST ? opening > 0 : Math.abs(this.place) > this.width(side) / 2
    if (armed && event.timeStamp - armed.since > SEEN) {
      const strip = this.visible(side).find(({ defaultButton }) => defaultButton)
      strip?.choose(strip.defaultButton)
      if (strip?.autoClose) return
    }
    this.settle(isOpen ? side : undefined)
  }

  private settle(side: Side | undefined): void {
    this.openSide = side
    for (const strip of this.strips) strip.opened(strip.side === side)
    this.stopWatching?.()
    this.stopWatching = side && this.closeFromOutside()
    const from = this.place
    this.placeAt(side ?? 'right', side ? this.width(side) : 0)
    const frames = [from, this.place].map((at) => ({ transform: `translateX(${at}px)` })) as [
      { transform: string },
    ]
    move(this.item(), frames, GLIDE, () => {
      if (this.openSide || this.place !== 0) return
      this.item().style.transform = ''
      this.root.classList.remove('active-slide', 'active-options-left', 'active-options-right')
    })
  }

  private placeAt(side: Side, way: number): void {
    this.place = side === 'right' ? -way : way
    this.item().style.transform = `translateX(${this.place}px)`
  }

  /** The user's next press anywhere else closes the item and does nothing more, however long it lasts. */
  private closeFromOutside(): () => void {
    const leave = new AbortController()
    const { root, mainFrame } = this.client
    const lifted = (): void => {
      for (const type of LIFTS) root.removeEventListener(type, lifted, true)
      mainFrame.preventClick()
    }
    for (const type of ['pointerdown', 'scroll'])
      root.addEventListener(
        type,
        ({ target }) => {
          if (target instanceof Node && this.root.contains(target)) return
          mainFrame.preventClick()
          if (type === 'pointerdown') for (const end of LIFTS) root.addEventListener(end, lifted, true)
          this.close()
        },
        { capture: true, passive: true, signal: leave.signal },
      )
    return () => leave.abort()
  }

  private allOptions(): Offered[] {
    return this.strips
      .filter(({ isUsed }) => isUsed)
      .flatMap((strip) => strip.options.map((_, at) => ({ strip, at })))
  }

  private heldOptions(): Offered[] {
    return this.allOptions().filter(({ strip }) => strip.longPress)
  }

  private awaitLongPress(press: PointerEvent): void {
    clearTimeout(this.longPress)
    if (press.button !== 0 || this.openSide || this.heldOptions().length === 0) return
    const { root } = this.client
    const leave = new AbortController()
    const cancel = (): void => {
      clearTimeout(this.longPress)
      leave.abort()
    }
    const options = { capture: true, signal: leave.signal }
    for (const type of ['pointerup', 'pointercancel', 'scroll']) root.addEventListener(type, cancel, options)
    root.addEventListener(
      'pointermove',
      ({ clientX, clientY }) => {
        if (Math.hypot(clientX - press.clientX, clientY - press.clientY) > STILL) cancel()
      },
      options,
    )
    const offerHeld = (): void => {
      cancel()
      this.client.mainFrame.preventClick(SEEN)
      this.offer(this.heldOptions())
    }
    // A busy phone comes to this timer before it tells that the finger has moved or gone, but not to a second one.
    this.longPress = setTimeout(() => (this.longPress = setTimeout(offerHeld, LATE)), LONG_PRESS - LATE)
  }

  private offer(options: readonly Offered[]): void {
    if (options.length === 0) return
    const buttons = options.map(({ strip, at }, index) => {
      const option = strip.options[at]!
      const { label, style } = option
      const words = typeof style === 'string' && !style.includes(':') ? style : ''
      return {
        id: index + 1,
        text: label,
        icon: iconNameOf(option),
        destructive: words.includes('danger'),
        ...(words && { cssClass: words }),
      }
    })
    haptic(this.client, { type: '>m' })
    const title = document.createElement('div')
    title.textContent = this.item().querySelector('ion-label')?.textContent ?? ''
    showActionSheet(this.client, { title: title.innerHTML, buttons }, (number) => {
      const chosen = options[(number ?? 0) - 1]
      if (chosen) chosen.strip.report(chosen.strip.options[chosen.at]!.code)
    })
  }
}
