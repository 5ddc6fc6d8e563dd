// Changes the tree below an element. The renderer gets one command for each change.

import type { ClientCommand } from '../../common/protocol'
import type { RequirementList } from '../../common/screens'
import type { SentElement, SentView } from './description'
import { renewTexts, shareTexts } from './designTexts'
import { styleEntries, unwrap, writeStyle } from './elementWrapper'
import type { RemElem } from './remElem'
import { TreeNode } from './treeNode'
import type { CloneMap, TreeParent } from './treeNode'
import type { View } from './view'
import { isInternal } from './internalProperties'
import { nameNode } from './buildElement'

export function insertChild(
  parent: TreeParent,
  child: TreeNode,
  sibling?: string | null,
  requirements?: RequirementList,
): void {
  // Whoever sorts children places some before themselves.
  if (sibling === child.id && parent.elements?.includes(child)) return
  const view = parent.isView() ? parent : parent.view
  // That of a data map is a row.
  const other = 'parent' in child && child.parent instanceof TreeNode ? (child.parent as TreeParent) : parent
  if (other !== parent) other.letGo(child)
  const isKnown = !child.isView() && parent.elements?.includes(child)
  place(parent, child, sibling)
  child.setParent(view, parent)
  child.sendChanges?.(true)
  child.attachObservers?.(true, true)
  // The view hasn't been sent yet, or lacks the parent. The child will be part of the description that is sent.
  if (!view.isOpen || (parent !== view && !parent.isChildOf(view))) return
  if (isKnown) parent.app.sendCommands([insertion(parent, { id: child.id }, sibling)])
  else sendInsertion(parent, child, sibling, requirements)
}

export function removeChild(parent: TreeParent, child: TreeNode, triggerAnimation?: boolean): void {
  if (!parent.elements?.includes(child)) return
  child.closeWithParent()
  letGo(parent, child, triggerAnimation)
}

/** Takes the child from its parent as it is. When it comes to another one, only the renderer makes it anew. */
export function letGo(parent: TreeParent, child: TreeNode, triggerAnimation?: boolean): void {
  const at = parent.elements?.indexOf(child) ?? -1
  if (at < 0) return
  parent.elements?.splice(at, 1)
  const { app, id: obj } = parent
  if (parent.isView()) {
    if (parent.isOpen) app.sendCommands([{ obj, id: 'removeChild', cnt: child.id }])
  } else if (parent.view.isOpen && parent.obs)
    app.sendCommands([{ obj, id: 'removeChild', cnt: { id: child.id, triggerAnimation } }])
}

/**
 * Places the child among the parent's children: before the sibling, if that is one of them, or else at the end. A child
 * that is there already moves.
 */
export function place(parent: TreeParent, child: TreeNode, sibling?: string | null): void {
  const siblings = (parent.elements ??= [])
  const from = 'parent' in child && child.parent === parent ? siblings.indexOf(child) : -1
  if (from >= 0) siblings.splice(from, 1)
  const at = sibling ? siblings.findIndex((node) => node.id === sibling) : -1
  if (at < 0) siblings.push(child)
  else siblings.splice(at, 0, child)
}

/** Tells the renderer of a child of an open view. */
function sendInsertion(
  parent: TreeParent,
  child: TreeNode,
  sibling?: string | null,
  requirements?: RequirementList,
): void {
  child.setIsOpen?.(true)
  const description: SentElement | SentView | undefined = child.getConfig?.(parent.isView())
  if (!description) return
  if (requirements) description.req = { ...description.req, ...requirements }
  parent.app.sendCommands([insertion(parent, description, sibling)])
}

function insertion({ id: obj }: TreeParent, child: object, sibling?: string | null): ClientCommand {
  return { obj, id: 'insertBefore', cnt: { child, sib: sibling ?? undefined } }
}

/** See `clone` of the element. Records and lists are shared with the source; children are copied. */
export function cloneElement<E extends RemElem>(source: E, map: CloneMap | undefined, view: View): E {
  renewTexts(source)
  const copy = new (source.constructor as new (view: View, parent: null) => E)(view, null)
  map?.set(source.id, copy)
  copyProperties(unwrap(source), unwrap(copy))
  shareTexts(source, copy)
  copy.id = source.app.generateCounter()
  source.app.eleMap.set(copy.id, copy)
  if (source.elements) copy.elements = []
  for (const child of source.elements ?? []) {
    const childCopy = child.clone?.(map, view)
    if (!childCopy) continue
    childCopy.setParent(view, copy)
    copy.elements?.push(childCopy)
    nameNode(copy, childCopy)
  }
  copy.applyRules()
  return copy
}

function copyProperties(source: RemElem, copy: RemElem): void {
  for (const [name, value] of Object.entries(source) as [string, unknown][])
    if (name !== 'style' && !isInternal(name) && !(value instanceof TreeNode)) copy.set(name, value)
  // The copy first gets the values from before the rules, which are then applied to it again.
  for (const { property, oldValue } of source.definedProperties) copy.set(property, oldValue)
  writeStyle(copy, styleEntries(source) ?? source.style)
  copy.animations = [...source.animations]
  copy.dataMap = source.dataMap
  copy.acsRules = source.acsRules
}
