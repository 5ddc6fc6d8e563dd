// Of the radio buttons of a group only one is chosen. The page sees to that by itself, and so must this side.

import type { RemElem } from './remElem'
import type { TreeNode } from './treeNode'

/** The property says that the element has been chosen, so the others of its group aren't any more. */
export function leaveOthers(chosen: RemElem, property: 'checked' | 'active'): void {
  const others = property === 'checked' ? otherRadios(chosen) : otherButtons(chosen)
  for (const other of others) if (other.get(property) === true) other.set(property, false)
}

/** The Bootstrap set has groups of buttons that are radio buttons, too. */
function otherButtons(chosen: RemElem): RemElem[] {
  const { parent } = chosen
  if (!parent || parent.isView() || parent.get('type') !== 'btn-radio') return []
  return ((parent.elements ?? []) as RemElem[]).filter((button) => button !== chosen)
}

function otherRadios(chosen: RemElem): RemElem[] {
  const group = groupOf(chosen)
  if (!group) return []
  const { form, top } = placeOf(chosen)
  const nodes: TreeNode[] = []
  top.allElements?.(nodes)
  return (nodes as RemElem[]).filter(
    (radio) => radio !== chosen && groupOf(radio) === group && placeOf(radio).form === form,
  )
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
