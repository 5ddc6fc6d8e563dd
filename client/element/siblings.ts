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
  // Those of a new child are at the end already.
  if (next || (from >= 0 && from < position)) placeNodes(child.rootNodes(), next)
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

function placeNodes(nodes: readonly HTMLElement[], next: HTMLElement | null): void {
  const parent = (next ?? nodes[0])?.parentNode
  if (parent?.isConnected && nodes.at(-1)?.nextSibling !== next && !goAround(nodes, next))
    moveNodes(() => moveBefore(parent, nodes, next))
}

/** Whoever is in a row types on there, also half a date: what stands between the row and its new place moves instead. */
function goAround([node]: readonly HTMLElement[], next: ChildNode | null): boolean {
  const parent = node?.parentNode
  if (!parent || !node.contains(document.activeElement) || (next && parent !== next.parentNode)) return false
  const siblings = [...parent.childNodes]
  const from = siblings.indexOf(node)
  const to = next ? siblings.indexOf(next) : siblings.length
  if (from < to) moveBefore(parent, siblings.slice(from + 1, to), node)
  else moveBefore(parent, siblings.slice(to, from), node.nextSibling)
  return true
}

/** What is in the page already stays scrolled and plays on, if the browser can do that. */
function moveBefore(parent: ParentNode, nodes: readonly ChildNode[], next: ChildNode | null): void {
  const canKeep = 'moveBefore' in document
  for (const node of nodes)
    if (canKeep && node.isConnected) parent.moveBefore(node, next)
    else parent.insertBefore(node, next)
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
function firstNode(children: readonly TreeNode[], from: number): HTMLElement | null {
  for (let i = from; i < children.length; i++) {
    const [node] = children[i]!.rootNodes()
    if (node) return node
  }
  return null
}
