// How an element holds, moves and drops its children, and how it leaves the tree.

import { finishAppearance, hasTrigger } from '../animation/triggers'
import { isInsertEntry } from './description'
import type { ChildEntry, InsertEntry } from './description'
import type { Element, TreeNode } from './element'
import { removeKeyListeners } from './keys'
import { cancelFocus } from './focus'
import { placeChild } from './siblings'
import { showAfterStart, startingHidden } from '../view'

export function createChildren(parent: Element, description: { children?: ChildEntry[] }): void {
  if (!description.children) return
  parent.elements = []
  for (const entry of description.children) {
    if (isInsertEntry(entry)) parent.insertBefore(entry)
    else parent.elements.push(parent.view.createElement(entry, parent, parent.view))
  }
}

export function insertBefore(parent: Element, entry: InsertEntry): TreeNode | undefined {
  const { client, view } = parent
  if (!client.mainFrame.loadRequirementsOf(entry.child)) return undefined
  const child = placeChild(parent, entry, (description) =>
    view.createElement(startingHidden(description), parent, view),
  )
  client.editor?.onInsertChild(parent)
  showAfterStart(child)
  return child
}

export function removeChild(parent: Element, content: { id: string; triggerAnimation?: boolean }): void {
  const child = parent.elements?.find((candidate) => candidate.id === content.id)
  if (!child) return
  child.close(true, content.triggerAnimation)
  parent.elements = parent.elements!.filter((candidate) => candidate !== child)
}

export function closeElement(element: Element, firstLevel: boolean, triggerAnimation: boolean): void {
  const { client, view } = element
  element.parent.onRemoveChildObject(element)
  // Otherwise it would still take the keys of those that come after it.
  if (view.activeElement === element) view.activeElement = undefined
  for (const child of element.elements ?? []) child.close(false)
  if (client.eleMap.get(element.id) === element) client.eleMap.delete(element.id)
  if (firstLevel) leavePage(element, triggerAnimation)
  client.editor?.onClose(element)
  cancelFocus(element)
  element.closePopup()
  element.addTooltip(undefined)
  removeKeyListeners(element)
}

/** When a list is loaded again, its old rows disappear without an animation. */
function leavePage(element: Element, triggerAnimation: boolean): void {
  finishAppearance(element)
  const root = element.getRootObject()
  const leave = (): void => root.remove()
  const isSeen = root.isConnected && element.visible !== false
  if (isSeen && triggerAnimation && hasTrigger(element, 'remove'))
    element.onAnimationTrigger('remove', { onEnd: leave })
  else if (isSeen) element.onAnimationTrigger('exit', { onEnd: leave })
  else leave()
}
