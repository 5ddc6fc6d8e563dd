// Finds the renderer's element for a node of the page, and measures where nodes are.

import type { Client } from '../client'
import type { ClientObject } from '../commands/clientObject'

export interface Box {
  top: number
  left: number
  bottom: number
  right: number
}

type WithNode = ClientObject & { domObj: HTMLElement }

/** Nodes with these classes frame popups of the mobile widgets. They have no element. */
const POPUP_CLASSES = ['alert-wrapper', 'popover-content', 'action-sheet-container', 'loading-wrapper']

/** A node with the tag that a description names. Tags whose texts could run as scripts aren't allowed. */
export function newNode(tag: unknown, otherwise: string): HTMLElement {
  if (typeof tag !== 'string' || tag === '') return document.createElement(otherwise)
  if (tag.toLowerCase() === 'script') throw new Error('No element can be a script')
  return document.createElement(tag)
}

/** The first registered object with exactly this node. */
export function findElementFromDomObj(
  client: Client,
  node: EventTarget | null | undefined,
): WithNode | undefined {
  if (!node) return undefined
  // Most nodes have their element's id, which is faster than a search through all elements.
  const named = client.eleMap.get((node as HTMLElement).id)
  if (named && hasNode(named) && named.domObj === node && !isView(named)) return named
  for (const object of client.eleMap.values()) if (hasNode(object) && object.domObj === node) return object
  return undefined
}

/** The element that contains the node, or the popup around it. */
export function findParentElementFromDomObj(
  client: Client,
  node: HTMLElement | null | undefined,
): WithNode | { id: 'popup'; domObj: HTMLElement } | undefined {
  for (let at = node; at; at = at.parentElement) {
    if (POPUP_CLASSES.some((name) => at.classList.contains(name))) return { id: 'popup', domObj: at }
    if (at.id) return findElementFromDomObj(client, at)
    const labelled = at.getAttribute('for')
    if (labelled) return findElementFromDomObj(client, nodeById(client, labelled))
  }
  return undefined
}

/** The node with this id. Another renderer in the page may use the same id, so this one's own nodes come first. */
export function nodeById(client: Client, id: string): HTMLElement | null {
  const object = client.eleMap.get(id)
  return object && hasNode(object) && object.domObj.id === id ? object.domObj : document.getElementById(id)
}

/** True when the node or one around it, below the app's root, has that id. */
export function isMyParent(client: Client, node: globalThis.Element | null | undefined, id: string): boolean {
  for (let at = node; at && at !== client.root; at = at.parentElement) if (at.id === id) return true
  return false
}

/**
 * The node's box relative to the reference, which is the app's root by default. `scroll`: measured in the scrolled
 * content.
 */
export function findElemPos(
  client: Client,
  node: globalThis.Element,
  reference: globalThis.Element = client.root,
  scroll = false,
): Box {
  const box = node.getBoundingClientRect()
  const origin = reference.getBoundingClientRect()
  const down = scroll ? reference.scrollTop : 0
  const right = scroll ? reference.scrollLeft : 0
  return {
    top: box.top - origin.top + down,
    left: box.left - origin.left + right,
    bottom: box.bottom - origin.top + down,
    right: box.right - origin.left + right,
  }
}

/** The nearest node from this one upwards whose class text contains the name. */
export function getParentWithClass(
  node: globalThis.Element | null,
  className: string,
): globalThis.Element | undefined {
  for (let at = node; at; at = at.parentElement) {
    if (at.getAttribute('class')?.includes(className)) return at
  }
  return undefined
}

/** True when no later sibling is an input field. */
export function isLastFocusableNode(node: globalThis.Element): boolean {
  for (let at = node.nextElementSibling; at; at = at.nextElementSibling)
    if (at.tagName === 'INPUT') return false
  return true
}

/** True when no earlier sibling is an input field. */
export function isFirstFocusableNode(node: globalThis.Element): boolean {
  for (let at = node.previousElementSibling; at; at = at.previousElementSibling) {
    if (at.tagName === 'INPUT') return false
  }
  return true
}

/** The node at a point of the window. The test recorder's panel is ignored. */
export function getDomObjByCursorPos(x: number, y: number): globalThis.Element | undefined {
  const panel = document.getElementById('tagPanel')
  const parent = panel?.parentNode
  if (!panel || !parent) return undefined
  panel.remove()
  const node = document.elementFromPoint(x, y)
  parent.append(panel)
  return node ?? undefined
}

/** The first label of the node with that id. */
export function getRelatedDomObj(id: string): globalThis.Element | undefined {
  return document.querySelector(`[for="${CSS.escape(id)}"]`) ?? undefined
}

function hasNode(object: ClientObject): object is WithNode {
  return 'domObj' in object
}

/** A view has no node of its own. It uses that of the element around it, or of the app. */
function isView(object: ClientObject): boolean {
  return 'activeElement' in object
}
