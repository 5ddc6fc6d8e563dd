// A container without content has no size, so nobody could drop anything into it. While people edit, it has one.

import type { Client } from '../client'
import type { Element } from '../element/element'
import { SELECTED } from './highlight'
import { isElement } from './nodes'

const EMPTY = 'emptycontainer'
/** Milliseconds after an update, when the page has its new layout. */
const DELAY = 50
/** An element that has other words than these may be meant to be empty. */
const OWN_WORDS = new Set([SELECTED, 'plan_drop_target_main'])

export class EmptyContainers {
  private readonly waiting = new Set<Element>()

  constructor(
    private readonly client: Client,
    private readonly highlight: (element: Element) => void,
  ) {}

  begin(): void {
    for (const object of this.client.eleMap.values())
      if (isElement(object) && object.domObj) this.check(object)
  }

  end(): void {
    this.waiting.clear()
    for (const node of this.client.root.querySelectorAll(`.${EMPTY}`)) node.classList.remove(EMPTY)
  }

  unmark({ domObj }: Element): void {
    if (domObj.classList.contains(EMPTY)) domObj.classList.remove(EMPTY)
  }

  check(element: Element): void {
    if (this.waiting.size === 0) setTimeout(() => this.checkAll(), DELAY)
    this.waiting.add(element)
  }

  private checkAll(): void {
    const elements = [...this.waiting]
    this.waiting.clear()
    // All are measured before the first one changes, or else the browser would work out the layout again and again.
    for (const element of elements.filter((one) => this.isEmpty(one))) {
      element.domObj.classList.add(EMPTY)
      if (element.domObj.classList.contains(SELECTED)) this.highlight(element)
    }
  }

  private isEmpty({ id, domObj, elements }: Element): boolean {
    return (
      this.client.eleMap.has(id) &&
      !elements?.some((child) => !('visible' in child) || child.visible !== false) &&
      domObj.checkVisibility() &&
      (domObj.clientWidth === 0 || domObj.clientHeight === 0) &&
      [...domObj.classList].every((word) => OWN_WORDS.has(word)) &&
      domObj.textContent === '' &&
      !domObj.hasAttribute('src')
    )
  }
}
