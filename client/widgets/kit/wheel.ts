// A wheel of rows. The row in the middle is chosen. The user turns the wheel with a finger, the mouse or the keys, or
// taps a row. The browser's own scrolling moves it.

import { onDrag, wantsLessMotion } from '../../widget'
import type { Client } from '../../widget'
import { create } from './create'
import { haptic } from './haptic'
import { platformOf } from './platform'
import { makePressable } from './press'

export interface WheelOptions {
  readonly rows: readonly string[]
  /** The name of the wheel for people who don't see it. */
  readonly label: string
  /** Called when the user has chosen another row. */
  readonly onChoice: () => void
}

/** Pixels of a row. The style sheet has the same height. */
const HEIGHT = 44
/** Pixels. An iPhone's wheel is round and has this radius. */
const RADIUS = 125
/** How many rows can be seen above and below the middle. */
const VISIBLE = 3
/** Milliseconds that a wheel would go on turning when the mouse lets it go. */
const TURNS_ON = 200
/** Milliseconds without a movement that mean the end. Older browsers don't report when scrolling ends. */
const REST = 150
/** Milliseconds between two ticks that the user feels. */
const TICK_PAUSE = 50
const KEYS: ReadonlyMap<string, number> = new Map([
  ['ArrowUp', -1],
  ['ArrowDown', 1],
  ['PageUp', -VISIBLE],
  ['PageDown', VISIBLE],
  ['Home', -Infinity],
  ['End', Infinity],
])

export class Wheel {
  readonly node: HTMLElement
  selected = 0
  private readonly rows: readonly HTMLElement[]
  /** The row to which the wheel is turning by itself. */
  private target: number | undefined
  private restTimer: ReturnType<typeof setTimeout> | undefined
  private tickedAt = 0

  constructor(
    private readonly client: Client,
    private readonly options: WheelOptions,
  ) {
    const { rows, label } = options
    this.rows = rows.map((text, at) => this.createRow(text, at))
    this.node = create('div', 'picker-col', ...this.rows)
    this.node.role = 'listbox'
    this.node.ariaLabel = label
    this.node.tabIndex = 0
    this.listen()
  }

  /** Turns the wheel to the row. `isSeen`: false when the wheel isn't on the screen yet; it then needs no movement. */
  show(row: number, allowed: readonly boolean[], isSeen = true): void {
    this.rows.forEach((node, at) => {
      node.classList.toggle('picker-opt-disabled', !allowed[at])
      node.ariaDisabled = String(!allowed[at])
    })
    this.selected = row
    this.mark()
    this.turnTo(row, isSeen)
  }

  private createRow(text: string, at: number): HTMLElement {
    const row = create('button', 'picker-opt disable-hover', create('span', 'button-inner', text))
    row.role = 'option'
    row.tabIndex = -1
    makePressable(row, () => this.choose(at))
    // Each tap brings the next row to the same place, and whoever taps on means that one.
    row.removeAttribute('click-delay')
    return row
  }

  private listen(): void {
    const { node, client } = this
    const takeOver = (): void => void (this.target = undefined)
    for (const type of ['touchstart', 'wheel']) node.addEventListener(type, takeOver, { passive: true })
    node.addEventListener('scroll', () => this.onScroll())
    node.addEventListener('scrollend', () => this.onRest())
    node.addEventListener('keydown', (event) => {
      const by = KEYS.get(event.key)
      if (by === undefined) return
      event.preventDefault()
      this.choose(Math.max(0, Math.min(this.rows.length - 1, this.selected + by)))
    })
    let from = 0
    onDrag(client, node, {
      axis: 'y',
      // A finger scrolls the wheel without our help.
      start: ({ event }) => {
        takeOver()
        from = node.scrollTop
        const isMouse = event instanceof MouseEvent
        node.classList.toggle('is-dragged', isMouse)
        return isMouse
      },
      move: ({ dy }) => (node.scrollTop = from - dy),
      end: ({ speed }) => {
        node.classList.remove('is-dragged')
        this.choose(this.rowAt(node.scrollTop - speed * TURNS_ON))
      },
    })
  }

  private onScroll(): void {
    this.tilt()
    if (this.target === undefined) this.select(this.rowAt(this.node.scrollTop))
    clearTimeout(this.restTimer)
    if (!('onscrollend' in window)) this.restTimer = setTimeout(() => this.onRest(), REST)
  }

  private onRest(): void {
    const wasTurning = this.target !== undefined
    this.target = undefined
    if (!wasTurning) this.options.onChoice()
  }

  private choose(row: number): void {
    this.select(row)
    this.turnTo(row, true)
    this.options.onChoice()
  }

  private select(row: number): void {
    if (row === this.selected) return
    this.selected = row
    this.mark()
    if (performance.now() - this.tickedAt < TICK_PAUSE) return
    this.tickedAt = performance.now()
    haptic(this.client, { type: 'gestureSelection', style: 'changed' })
  }

  private mark(): void {
    this.rows.forEach((node, at) => {
      node.classList.toggle('picker-opt-selected', at === this.selected)
      node.ariaSelected = String(at === this.selected)
    })
    // The wheel keeps the focus, and screen readers say this row.
    this.node.ariaActiveDescendantElement = this.rows[this.selected] ?? null
  }

  private turnTo(row: number, isSeen: boolean): void {
    const top = row * HEIGHT
    if (Math.round(this.node.scrollTop) !== top) {
      this.target = row
      this.node.scrollTo({ top, behavior: isSeen && !wantsLessMotion() ? 'smooth' : 'instant' })
    }
    this.tilt()
  }

  private rowAt(top: number): number {
    return Math.max(0, Math.min(this.rows.length - 1, Math.round(top / HEIGHT)))
  }

  /** Tilts the rows, because an iPhone's wheel is round. */
  private tilt(): void {
    if (platformOf(this.client) !== 'ios') return
    const middle = this.node.scrollTop / HEIGHT
    for (let at = Math.max(0, Math.floor(middle) - VISIBLE); at <= middle + VISIBLE + 1; at++) {
      const text = this.rows[at]?.firstElementChild
      const away = (at - middle) * HEIGHT
      const angle = Math.max(-Math.PI / 2, Math.min(Math.PI / 2, away / RADIUS))
      const y = RADIUS * Math.sin(angle) - away
      if (text instanceof HTMLElement) text.style.transform = `translateY(${y}px) rotateX(${-angle}rad)`
    }
  }
}
