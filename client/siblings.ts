// The order of children, the same in a parent's list and in the page.

import type { TreeNode } from './element/element'

/**
 * Puts a child that already stands in the page before the sibling of that id, and answers its position in the
 * list. Without such a sibling it joins the list's end, and the answer is -1: where its nodes go is the parent's.
 */
export function placeChild(children: TreeNode[], child: TreeNode, sib: string | null | undefined): number {
  const position = sib ? children.findIndex((candidate) => candidate.id === sib) : -1
  if (position < 0) {
    children.push(child)
    return -1
  }
  // A view without elements has no node to go by: the next sibling that has one shows the place.
  const reference = firstNode(children, position)
  if (reference?.isConnected) reference.before(...child.rootNodes())
  children.splice(position, 0, child)
  return position
}

function firstNode(children: readonly TreeNode[], from: number): HTMLElement | undefined {
  for (let i = from; i < children.length; i++) {
    const [node] = children[i]!.rootNodes()
    if (node) return node
  }
  return undefined
}
