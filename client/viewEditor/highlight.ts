// Shows which elements are selected.

import type { Client } from '../client'
import type { Element } from '../element/element'
import { elementOf, isElement, isOfWidget, isSelected } from './nodes'

export const SELECTED = 'hilightClass'
/** Hidden by the app, and only shown because something in it is selected. */
const SHOWN = 'element-hidden-highlighted'
const PLAN_MARKS = ['widget-selected', 'subwidget-selected', 'widget-selected-relative']

/** The pages of which one is shown may be only some of the children. */
type Pages = Element & { readonly pages?: readonly unknown[]; readonly selectedPage?: number }

export class Highlight {
  /** The pages that the app itself shows, where a selection has brought others to the front. */
  private readonly turned = new Map<Element, number | undefined>()

  constructor(private readonly client: Client) {}

  isShown(element: Element): boolean {
    return element.getRootObject().classList.contains(SELECTED)
  }

  /** The nodes of selected elements, in the order of the page. */
  nodes(): HTMLElement[] {
    return this.marked(SELECTED)
  }

  show(element: Element): void {
    if (!element.domObj) return
    // A selection that is spread over several pages must not turn them back and forth.
    if (this.nodes().length < 2) for (const [around, child] of pathOf(element)) this.turnTo(around, child)
    element.getRootObject().classList.add(SELECTED)
    for (const around of withHolders(element)) {
      if (around.visible !== false) continue
      around.updateElement({ visible: true, forhighlight: true })
      around.domObj.classList.add(SHOWN)
    }
  }

  /** The app is just updating the element. */
  showSoon(element: Element): void {
    setTimeout(() => {
      const { eleMap } = this.client
      if (eleMap.get(element.id) === element && isSelected(this.client, element.id)) this.show(element)
    })
  }

  hide(element: Element): void {
    if (!element.domObj) return
    element.getRootObject().classList.remove(SELECTED)
    for (const around of withHolders(element)) this.hideAgain(around)
  }

  clear(): void {
    for (const node of this.nodes()) node.classList.remove(SELECTED)
    for (const node of this.marked(SHOWN)) {
      const element = elementOf(this.client, node)
      if (element) this.hideAgain(element)
      node.classList.remove(SHOWN)
    }
    for (const name of PLAN_MARKS) for (const node of this.marked(name)) node.classList.remove(name)
  }

  /** Nobody edits any more. */
  end(): void {
    this.clear()
    for (const [pages, selectedPage] of this.turned)
      if (this.client.eleMap.has(pages.id)) pages.updateElement({ selectedPage })
    this.turned.clear()
  }

  /** The app itself shows the element now. */
  keepShown(element: Element): void {
    element.domObj.classList.remove(SHOWN)
  }

  private marked(name: string): HTMLElement[] {
    return [...this.client.root.ownerDocument.querySelectorAll<HTMLElement>(`.${name}`)]
  }

  private hideAgain(element: Element): void {
    if (!element.domObj.classList.contains(SHOWN)) return
    element.domObj.classList.remove(SHOWN)
    if (element.visible) element.updateElement({ visible: false })
  }

  private turnTo(around: Element, child: unknown): void {
    const { client } = this
    if (!isOfWidget(client, around, 'AltContainer') && !isOfWidget(client, around, 'IonTabs')) return
    const { pages = around.elements ?? [], selectedPage } = around as Pages
    const page = pages.indexOf(child)
    if (page < 0 || page === selectedPage) return
    if (!this.turned.has(around)) this.turned.set(around, selectedPage)
    around.updateElement({ selectedPage: page })
  }
}

/** The element and those around it, from the inside. */
function withHolders(element: Element): Element[] {
  return [element, ...pathOf(element).map(([holder]) => holder)]
}

/** The elements around this one, from the inside, each with what lies on the way in it. */
function pathOf(element: Element): [Element, unknown][] {
  const path: [Element, unknown][] = []
  let child: unknown = element
  for (let at: unknown = element.parent; at; at = (at as { parent?: unknown }).parent) {
    if (isElement(at)) path.push([at, child])
    child = at
  }
  return path
}
