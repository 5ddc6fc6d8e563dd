// Finds elements by their nodes. While the editor is on, nodes have names of their own, so that nothing of the development
// environment takes them for those of its own page.

import type { Client } from '../client'
import type { Element } from '../element/element'
import type { View } from '../view'

const PREFIX = 'dmo_'
const APP_AREA = 'app-ui'
/** The environment marks an element as selected by a node whose id begins like this. */
const SELECTION = 'hlo-'

/** The renderer's objects with a node of their own, or that of something around them. */
export type EditedObject = Element | View

export function isElement(object: unknown): object is Element {
  return typeof object === 'object' && object !== null && 'updateElement' in object
}

/** Whether the element is of this widget, or of one that derives from it. */
export function isOfWidget(client: Client, element: EditedObject, widget: string): boolean {
  const Widget = client.widgets.get(widget)
  return Widget !== undefined && element instanceof Widget
}

/** These derive from the widget that holds others, but only show something themselves. */
const LEAVES = [
  'IonText IonTitle IonNote IonBadge IonIcon IonAvatar IonThumbnail IonSpinner IonSkeleton Gmap',
  'BSText BSIcon BSProgress MDText MDListIcon MDProgress MDSpinner',
].flatMap((names) => names.split(' '))

export function isContainer(client: Client, element: EditedObject): boolean {
  return (
    isOfWidget(client, element, 'Container') && !LEAVES.some((widget) => isOfWidget(client, element, widget))
  )
}

/** The nearest node with an id, from this one upwards. */
export function namedNode(target: EventTarget | null): HTMLElement | undefined {
  for (let at = target as HTMLElement | null; at; at = at.parentElement) if (at.id) return at
  return undefined
}

export function elementIdOf({ id }: { readonly id: string }): string {
  return id.startsWith(PREFIX) ? id.slice(PREFIX.length) : id
}

export function nodeIdOf(elementId: string): string {
  return PREFIX + elementId
}

export function isEditedNode({ id }: HTMLElement): boolean {
  return id.startsWith(PREFIX)
}

export function isAppArea({ id }: HTMLElement): boolean {
  return id === APP_AREA
}

export function elementOf(client: Client, node: HTMLElement | undefined): Element | undefined {
  const found = node && client.eleMap.get(elementIdOf(node))
  return isElement(found) ? found : undefined
}

/** The first object with this node. For the node of the whole app it is the first screen. */
export function objectOf(client: Client, node: HTMLElement): EditedObject | undefined {
  for (const object of client.eleMap.values())
    if ('domObj' in object && object.domObj === node) return object as EditedObject
  return undefined
}

export function isSelected(client: Client, elementId: string): boolean {
  return client.root.ownerDocument.getElementById(SELECTION + elementId) !== null
}

/** Marks these elements as selected, and no others. */
export function markSelected({ root: { ownerDocument: page } }: Client, elementIds: Iterable<string>): void {
  for (const mark of page.querySelectorAll(`[id^="${SELECTION}"]`)) mark.remove()
  for (const id of elementIds) {
    const mark = page.createElement('i')
    mark.id = SELECTION + id
    mark.hidden = true
    page.body.append(mark)
  }
}

/**
 * Popups of the widget sets stand outside of all elements, and so do the panels in which people edit options. There is nothing
 * to edit in them.
 */
const POPUPS =
  '#widget-editor-overlay, [class*="google-visualization-charteditor"], [class*="goog-"], .alert-wrapper, .popover-content, .action-sheet-container, .loading-wrapper, .toast-wrapper, ion-backdrop'

export function isInPopup(client: Client, target: EventTarget | null): boolean {
  const node = target as HTMLElement | null
  return node?.closest?.(POPUPS) != null && !elementOf(client, namedNode(node))
}

/** Gives the nodes of all elements their names while the editor is on, and afterwards those from before. */
export class NodeNames {
  private readonly before = new Map<HTMLElement, string>()

  constructor(private readonly client: Client) {}

  set(): void {
    for (const object of this.client.eleMap.values())
      if (isElement(object) && object.domObj) this.name(object)
  }

  name({ id, domObj }: Element): void {
    if (isEditedNode(domObj) || isAppArea(domObj)) return
    if (!this.before.has(domObj)) this.before.set(domObj, domObj.id)
    domObj.id = nodeIdOf(id)
  }

  /** The app has given the node this id. The node gets it afterwards. */
  note(node: HTMLElement, id: string): void {
    this.before.set(node, id)
  }

  restore(): void {
    for (const [node, id] of this.before) {
      if (id) node.id = id
      else node.removeAttribute('id')
    }
    this.before.clear()
  }
}
