// Scrolls to where the application side wants to be, as soon as the place can scroll and in the time that it may take.

import { isInPlace, wantsLessMotion } from '../../motion'
import type { Container } from './container'

/** Milliseconds between two looks at a place that is hidden or on its way, and how often to look. */
const RETRY_DELAY = 100
const MOST_RETRIES = 16

export class Scrolling {
  /** Of an animated scroll, in milliseconds. */
  duration = 0
  private timer: ReturnType<typeof setTimeout> | undefined
  private frame: number | undefined

  constructor(private readonly container: Container) {}

  /** `scroller` is the container's node or another one that scrolls it. */
  to(scroller: HTMLElement, top: number, retries = MOST_RETRIES): void {
    this.stop()
    const { container } = this
    if (isInPlace(container.domObj, container.client.root)) this.start(scroller, top)
    else if (retries > 0) this.timer = setTimeout(() => this.to(scroller, top, retries - 1), RETRY_DELAY)
  }

  stop(): void {
    clearTimeout(this.timer)
    if (this.frame !== undefined) cancelAnimationFrame(this.frame)
    this.frame = undefined
  }

  private start(scroller: HTMLElement, asked: number): void {
    const { container, duration } = this
    const top = Math.min(asked, scroller.scrollHeight - scroller.clientHeight)
    if (top < asked) container.client.mainFrame.sendEvents([container.changeEvent('scrollTop', top)])
    const from = scroller.scrollTop
    const begin = performance.now()
    const isAnimated = duration > 0 && container.animate !== false && !wantsLessMotion()
    const step = (): void => {
      const share = isAnimated ? Math.min((performance.now() - begin) / duration, 1) : 1
      // What the application side has asked for isn't told back to it.
      container.scrollSetTime = performance.now()
      scroller.scrollTop = from + (top - from) * (1 - (1 - share) ** 4)
      this.frame = share < 1 ? requestAnimationFrame(step) : undefined
    }
    step()
  }
}

const SCROLLS = /auto|scroll|overlay/

/** The nearest node that scrolls now. One that could, but has grown with its content, leaves it to those around it. */
export function findScroller(node: HTMLElement, root: HTMLElement): HTMLElement {
  let scroller = node
  while (scroller.parentElement && scroller !== root && !isScrolling(scroller))
    scroller = scroller.parentElement
  return scroller
}

function isScrolling(node: HTMLElement): boolean {
  return node.scrollHeight > node.clientHeight && SCROLLS.test(getComputedStyle(node).overflowY)
}
