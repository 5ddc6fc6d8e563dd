// Of the radio buttons of a group only one is chosen. The page sees to that by itself, and so must this side.

import type { RemElem } from './remElem'
import type { TreeNode } from './treeNode'

/** The radio button has been chosen, so the others of its group aren't any more. */
export function leaveOthers(chosen: RemElem): void {
  const group = groupOf(chosen)
  if (!group) return
  const { form, top } = placeOf(chosen)
  const nodes: TreeNode[] = []
  top.allElements?.(nodes)
  for (const node of nodes) {
    const radio = node as RemElem
    if (radio === chosen || radio.get('checked') !== true || groupOf(radio) !== group) continue
    if (placeOf(radio).form === form) radio.set('checked', false)
  }
}

/** The Material set has a shorter word for it. */
function groupOf(element: RemElem): unknown {
  return element.get('type') === 'radio' && (element.get('radioGroup') ?? element.get('group'))
}

/** Each form has groups of its own. */
function placeOf(element: RemElem): { form: TreeNode | undefined; top: TreeNode } {
  let top: TreeNode = element
  let form: TreeNode | undefined
  for (let at = element.parent; at; at = at.isView() ? null : at.parent) {
    top = at
    if (!at.isView() && isForm(at)) form ??= at
  }
  return { form, top }
}

function isForm(element: RemElem): boolean {
  return element.get('tag') === 'form' || (element.constructor as typeof RemElem).tag === 'form'
}
