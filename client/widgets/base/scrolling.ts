// Scrolls to a place that the application side wants, as soon as the node can scroll.

import { isInPlace, wantsLessMotion } from '../../browser/motion'
import type { Container } from './container'

/** Milliseconds between two looks at a node that is hidden or moving, and how often to look. */
const RETRY_DELAY = 100
const MOST_RETRIES = 16

export class Scrolling {
  /** Of an animated scroll, in milliseconds. */
  duration = 0
  private timer: ReturnType<typeof setTimeout> | undefined
  private frame: number | undefined

  constructor(private readonly container: Container) {}

  /** `scroller`: the node that scrolls the container, which may be the container's own. */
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
      // The application side isn't told of a scroll that it has asked for.
      container.scrollSetTime = performance.now()
      scroller.scrollTop = from + (top - from) * (1 - (1 - share) ** 4)
      this.frame = share < 1 ? requestAnimationFrame(step) : undefined
    }
    step()
  }
}

const SCROLLS = /auto|scroll|overlay/

/** The nearest node that really scrolls. One that has grown with its content doesn't, so a node around it is used. */
export function findScroller(node: HTMLElement, root: HTMLElement): HTMLElement {
  let scroller = node
  while (scroller.parentElement && scroller !== root && !isScrolling(scroller))
    scroller = scroller.parentElement
  return scroller
}

function isScrolling(node: HTMLElement): boolean {
  return node.scrollHeight > node.clientHeight && SCROLLS.test(getComputedStyle(node).overflowY)
}
