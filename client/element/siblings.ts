// Keeps children in order, both in their parent's list and in the page.

import type { TreeNode } from './element'

/**
 * Moves a child before the sibling with this id, in the list and in the page. Gives its new position. Without such a
 * sibling the child is added to the end of the list, the result is -1, and the parent places its nodes.
 */
export function placeChild(children: TreeNode[], child: TreeNode, sib: string | null | undefined): number {
  const position = sib ? children.findIndex((candidate) => candidate.id === sib) : -1
  if (position < 0) {
    children.push(child)
    return -1
  }
  // A view without elements has no node. The next sibling with a node shows the place.
  const reference = firstNode(children, position)
  const nodes = child.rootNodes()
  if (reference?.isConnected && nodes.at(-1)?.nextSibling !== reference)
    moveNodes(() => reference.before(...nodes))
  children.splice(position, 0, child)
  return position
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

function firstNode(children: readonly TreeNode[], from: number): HTMLElement | undefined {
  for (let i = from; i < children.length; i++) {
    const [node] = children[i]!.rootNodes()
    if (node) return node
  }
  return undefined
}
