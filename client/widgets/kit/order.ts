// For widgets that have several places for their children. What stands before a child decides which one it gets.

import type { Element, TreeNode } from '../../widget'

/** A new child isn't in the list yet. It comes last. */
export function siblingsBefore({ elements = [] }: Element, child: TreeNode): readonly TreeNode[] {
  const at = elements.indexOf(child)
  return at < 0 ? elements : elements.slice(0, at)
}

/**
 * Puts a child where it would stand if it had come in its order, and with it those that it sends elsewhere. The others
 * stay, since one of them may have the focus.
 */
export function placeInOrder(
  parent: Element,
  position: number,
  belongsElsewhere: (sibling: TreeNode, node: HTMLElement) => boolean = () => false,
): void {
  placeAgain(parent, position)
  for (const [at, sibling] of parent.elements!.entries())
    if (sibling.rootNodes().some((node) => belongsElsewhere(sibling, node))) placeAgain(parent, at)
}

function placeAgain(parent: Element, position: number): void {
  const { elements = [] } = parent
  const child = elements[position]!
  const later = new Set<unknown>(elements.slice(position + 1).flatMap((sibling) => sibling.rootNodes()))
  for (const node of child.rootNodes()) {
    parent.appendChildObject(child, node)
    // Now it is the last one in its place.
    let next = node
    while (later.has(next.previousElementSibling)) next = next.previousElementSibling as HTMLElement
    if (next !== node) next.before(node)
  }
}
