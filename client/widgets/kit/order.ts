// For widgets that have several places for their children. What stands before a child decides which one it gets.

import type { Element, TreeNode } from '../../widget'

/** A new child isn't in the list yet. It comes last. */
export function siblingsBefore({ elements = [] }: Element, child: TreeNode): readonly TreeNode[] {
  const at = elements.indexOf(child)
  return at < 0 ? elements : elements.slice(0, at)
}

/**
 * Puts a child where it would stand if it had come in its order. The others stay, since one of them may have the focus.
 * `depending`: selects those after it that have another place because of it.
 */
export function placeInOrder(parent: Element, position: number, depending?: string): void {
  const { elements = [] } = parent
  const child = elements[position]!
  const after = elements.slice(position + 1)
  const later = new Set<unknown>(after.flatMap((sibling) => sibling.rootNodes()))
  for (const node of child.rootNodes()) {
    parent.appendChildObject(child, node)
    // Now it is the last one in its place.
    let next = node
    while (later.has(next.previousElementSibling)) next = next.previousElementSibling as HTMLElement
    if (next !== node) next.before(node)
  }
  if (!depending) return
  for (const [at, sibling] of after.entries())
    if (sibling.getRootObject()?.matches(depending)) placeInOrder(parent, position + 1 + at)
}
