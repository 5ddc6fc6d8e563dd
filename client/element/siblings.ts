// Keeps children in order, both in their parent's list and in the page.

import { isViewDescription } from './description'
import type { ElementDescription, InsertEntry, ViewDescription } from './description'
import type { ElementParent, TreeNode } from './element'

/** Places the child before the sibling that the entry names, or at the end. One that is there already moves. */
export function placeChild(
  parent: ElementParent,
  entry: InsertEntry,
  create: (description: ElementDescription | ViewDescription) => TreeNode,
): TreeNode {
  const children = (parent.elements ??= [])
  const description = withEntryId(entry)
  const from = placeOf(children, description.id)
  const child = from < 0 ? create(description) : children.splice(from, 1)[0]!
  const sibling = entry.sib ? placeOf(children, entry.sib) : -1
  const position = sibling < 0 ? children.length : sibling
  children.splice(position, 0, child)
  const next = firstNode(children, position + 1)
  if (next) placeNodes(child.rootNodes(), next)
  // Those of a new child are at the end already.
  else if (from >= 0 && from < position && !goAround(child.rootNodes(), null))
    moveNodes(() => child.rootNodes().forEach((node) => parent.appendChildObject(child, node)))
  if ((sibling >= 0 || from >= 0) && 'onPositionChildObject' in parent) parent.onPositionChildObject(position)
  return child
}

function placeOf(children: readonly TreeNode[], id: string): number {
  return children.findIndex((child) => child.id === id)
}

/** A view gets the id that stands in its entry, instead of its own. */
function withEntryId({ id, child }: InsertEntry): ElementDescription | ViewDescription {
  return id && isViewDescription(child) ? { ...child, id } : child
}

function placeNodes(nodes: readonly HTMLElement[], next: HTMLElement): void {
  if (next.isConnected && nodes.at(-1)?.nextSibling !== next && !goAround(nodes, next))
    moveNodes(() => next.before(...nodes))
}

/** Whoever is in a row types on there, also half a date: what stands between the row and its new place moves instead. */
function goAround([node]: readonly HTMLElement[], next: ChildNode | null): boolean {
  if (!node?.contains(document.activeElement) || (next && node.parentNode !== next.parentNode)) return false
  const siblings = [...node.parentNode!.childNodes]
  const from = siblings.indexOf(node)
  const to = next ? siblings.indexOf(next) : siblings.length
  if (from < to) node.before(...siblings.slice(from + 1, to))
  else node.after(...siblings.slice(to, from))
  return true
}

/**
 * Browsers take the focus from a field that is moved, and its user couldn't go on typing. The application hears that it has
 * lost the focus and got it again, so what is in its place already mustn't move.
 */
export function moveNodes(move: () => void): void {
  const { activeElement: focused } = document
  move()
  if (focused instanceof HTMLElement && focused.isConnected && focused !== document.activeElement)
    focused.focus({ preventScroll: true })
}

/** A view without elements has no node. The next sibling with a node shows the place. */
function firstNode(children: readonly TreeNode[], from: number): HTMLElement | undefined {
  for (let i = from; i < children.length; i++) {
    const [node] = children[i]!.rootNodes()
    if (node) return node
  }
  return undefined
}
