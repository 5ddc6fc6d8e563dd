// Plays the animation for "load" when a picture or frame arrives from the network.

import { hasTrigger } from '../../animation/triggers'
import type { Element } from '../../element/element'

const AWAITED = 'is-awaited'

export class Arrival {
  private timer: ReturnType<typeof setTimeout> | undefined

  /** `patience`: milliseconds. What arrives within that time was in the cache, and needs no animation. */
  constructor(
    private readonly element: Element,
    node: HTMLElement,
    private readonly patience: number,
  ) {
    node.addEventListener('load', () => this.end(true))
    node.addEventListener('error', () => this.end(false))
  }

  /** A new address was set, so something will arrive. */
  begin(): void {
    this.cancel()
    if (!hasTrigger(this.element, 'load')) return
    const hide = (): void => this.element.domObj.classList.add(AWAITED)
    if (this.patience === 0) hide()
    else this.timer = setTimeout(hide, this.patience)
  }

  /** Nothing will arrive. The element is shown without an animation. */
  cancel(): void {
    clearTimeout(this.timer)
    this.element.domObj.classList.remove(AWAITED)
  }

  private end(hasCome: boolean): void {
    const wasAwaited = this.element.domObj.classList.contains(AWAITED)
    this.cancel()
    if (hasCome && wasAwaited) this.element.onAnimationTrigger('load')
  }
}
