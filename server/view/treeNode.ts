// What can stand in the tree of a screen: elements, nested screens, data maps and timers. Each offers of the optional
// operations what it needs; a walk passes over the nodes that don't have its operation.

import type { RequirementList } from '../../common/screens'
import type { ElementDescription, SentElement, SentView } from './description'
import type { RemElem } from './remElem'
import type { View } from './view'

/** What holds a node: an element, or the view itself for a top node. */
export type TreeParent = RemElem | View

/** The copies that one copy operation made, by the id of the node each was copied from. */
export type CloneMap = Map<string, TreeNode>

export abstract class TreeNode {
  /** Key in the session's element map. */
  id!: string
  /** The id that the node has in its design; copies of a row template share it. */
  pid?: string
  name?: string

  abstract setParent(view: View, parent: TreeParent): void
  abstract close(info?: unknown): unknown

  /** The description for the renderer; nodes without one are not shown. */
  getConfig?(withRequirements?: boolean): SentElement | SentView
  clone?(map?: CloneMap, view?: View): TreeNode
  /** Merges a design into what is there already. */
  applyDefaults?(description: ElementDescription): void
  /** Last step of a screen's construction: data maps find their templates and columns. */
  bindData?(): void
  attachObservers?(on: boolean, children?: boolean): void
  sendChanges?(on: boolean): void
  /** The screens nested in the node have opened or closed on the renderer. */
  setIsOpen?(isOpen: boolean): void
  setDataRow?(row: object | null): void
  setDataGroup?(group: object | null): void
  applyRules?(): void
  clearRules?(): void
  handleDocUpdate?(document: object): void
  allRequirements?(all: RequirementList): void
  allElements?(list: TreeNode[]): void
  getSubviews?(list: View[]): void
  getDebugInfo?(childLevel?: number): object
  getElementsByPid?(pid: string, list: TreeNode[]): void

  isView(): this is View {
    return false
  }

  /** Ends the node because what held it has ended. */
  closeWithParent(info?: unknown): void {
    this.close(info)
  }
}
