// Applies changes that the development environment makes to the design of a running screen.

import type { ElementDescription } from './description'
import type { RemElem } from './remElem'
import type { TreeNode } from './treeNode'
import type { View } from './view'

export interface InsertedDesign {
  child: ElementDescription
  /** Design id of the node that follows the new one. */
  sib?: string
  /** Class of the new node, where `child` doesn't name it. */
  className?: string
}

export function insertDesign(
  parent: RemElem | View,
  view: View,
  { child, sib, className }: InsertedDesign,
): void {
  const siblings: TreeNode[] = []
  if (sib) parent.getElementsByPid(sib, siblings)
  const node = view.createNode(className ? { ...child, class: className } : child, parent)
  parent.insertBefore(node, siblings[0]?.id)
}

/** Removes only children of this parent. Others with the same design id stay. */
export function removeDesign(parent: RemElem | View, { id }: { id: string }): void {
  const found: TreeNode[] = []
  parent.getElementsByPid(id, found)
  for (const node of found) parent.removeChild(node)
}
