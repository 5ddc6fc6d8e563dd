// What comes from the network can be seen to arrive: pictures and frames with an animation for "load".

import { hasTrigger } from '../../animation/triggers'
import type { Element } from '../../element/element'

const AWAITED = 'is-awaited'

export class Arrival {
  private timer: ReturnType<typeof setTimeout> | undefined

  /** What comes within the patience, in ms, was at hand: it is just there. */
  constructor(
    private readonly element: Element,
    node: HTMLElement,
    private readonly patience: number,
  ) {
    node.addEventListener('load', () => this.end(true))
    node.addEventListener('error', () => this.end(false))
  }

  /** A new address was set. */
  begin(): void {
    this.cancel()
    if (!hasTrigger(this.element, 'load')) return
    const hide = (): void => this.element.domObj.classList.add(AWAITED)
    if (this.patience === 0) hide()
    else this.timer = setTimeout(hide, this.patience)
  }

  /** Neither will anything come, nor is it hidden any longer. */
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
