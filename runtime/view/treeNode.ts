// What can stand in the tree of a screen: elements, nested screens, data maps and timers. Each has only the optional
// operations that it needs. An operation on the whole tree leaves out nodes that lack it.

import type { RequirementList } from '../../common/screens'
import type { ElementDescription, SentElement, SentView } from './description'
import type { RemElem } from './remElem'
import type { View } from './view'

/** The holder of a node: an element, or the view for a node at the top. */
export type TreeParent = RemElem | View

/** All copies that were made together, by the ids of their sources. */
export type CloneMap = Map<string, TreeNode>

export abstract class TreeNode {
  /** The node's key in the session's map of elements. */
  id!: string
  /** The id that the node has in its design; copies of a row template share it. */
  pid?: string
  name?: string

  abstract setParent(view: View, parent: TreeParent): void
  abstract close(info?: unknown): unknown

  /** The description for the renderer. Nodes without this method aren't shown. */
  getConfig?(withRequirements?: boolean): SentElement | SentView
  clone?(map?: CloneMap, view?: View): TreeNode
  /** Merges a design into the present node. */
  applyDefaults?(description: ElementDescription): void
  /** The last step of a screen's construction, in which data maps find their templates and columns. */
  bindData?(): void
  /** What the app does in that step: it declares which elements show what. */
  onBind?(): void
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

  /** Closes the node because its holder has closed. */
  closeWithParent(info?: unknown): void {
    this.close(info)
  }
}
