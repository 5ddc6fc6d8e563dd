// A screen, a popup, or a view inside an element. It has the topmost elements of a tree of widgets, and makes every
// widget of that tree.

import { isShown } from './browser/shown'
import type { Client } from './client'
import { declareCommands } from './commands/clientObject'
import type { ClientObject } from './commands/clientObject'
import { isInsertEntry, isViewDescription } from './element/description'
import type { ChildEntry, ElementDescription, InsertEntry, ViewDescription } from './element/description'
import type { Element, ElementParent, NodeClass, TreeNode } from './element/element'
import { firstOf } from './element/lookups'
import type { DialogElement } from './ports'
import { postToPreview } from './session/preview'
import { placeChild } from './element/siblings'

const viewCommands = declareCommands<View>(['insertBefore', 'removeChild'])

export class View implements ClientObject {
  readonly id: string
  /** The page's node that contains the view's widgets. */
  domObj: HTMLElement
  /** The frame of a popup view. The dialog clears this property when it has closed. */
  dialog: DialogElement | undefined
  elements: TreeNode[] = []
  /** The element that last had the focus. */
  activeElement: Element | undefined
  private alreadyAutoFocused = false

  /** Only records the arguments and registers the view. `build` is called next. */
  constructor(
    readonly client: Client,
    description: ViewDescription,
    public parent?: ElementParent,
  ) {
    this.id = description.id
    this.domObj = parent?.domObj ?? client.root
    client.eleMap.set(this.id, this)
  }

  get commands(): ReadonlySet<string> {
    return viewCommands
  }

  build(description: ViewDescription): void {
    if (!this.parent && description.options?.mode === 'popup') this.buildDialog(description)
    try {
      for (const entry of description.elements ?? []) this.createFirstChild(entry)
    } finally {
      // Also when something has failed: nobody could leave a dialog that he doesn't see.
      this.dialog?.positionElement()
      // The whole view is in place, so enter animations can begin.
      for (const child of this.elements) showAfterStart(child)
    }
    this.tellPreview(this.id)
  }

  /** Makes the widget or the view that a description asks for. */
  createElement(
    description: ElementDescription | ViewDescription,
    parent: ElementParent,
    view: View,
  ): TreeNode {
    if (isViewDescription(description))
      return buildChild(new View(this.client, description, parent), description, parent)
    const name = description.class ?? description.c
    const known = name === undefined && this.client.eleMap.get(description.id)
    if (known && 'rootNodes' in known) return takeOver(known as TreeNode, parent)
    const Widget = this.client.widgets.classFor(name)
    if (!Widget) throw new Error(`Class ${name} not found`)
    return buildChild(new Widget(description, parent, view), description, parent)
  }

  insertBefore(entry: InsertEntry): TreeNode | undefined {
    if (!this.client.mainFrame.loadRequirementsOf(entry.child)) return undefined
    return placeChild(this, entry, (description) => this.createElement(description, this, this))
  }

  removeChild(id: string): void {
    const child = this.elements.find((candidate) => candidate.id === id)
    if (!child) return
    child.close(true)
    this.elements = this.elements.filter((candidate) => candidate !== child)
  }

  close(): void {
    const { eleMap, mainFrame } = this.client
    if (eleMap.get(this.id) !== this) return
    this.parent?.onRemoveChildObject(this)
    if (this.dialog) {
      // The dialog may disappear with an animation. Afterwards it clears `dialog` and closes the view.
      this.dialog.close()
      return
    }
    for (const child of this.elements) child.close(true)
    eleMap.delete(this.id)
    mainFrame.forgetView(this)
    this.tellPreview()
  }

  activate(): void {
    this.activeElement?.activate()
  }

  setActiveElement(element: Element): void {
    this.activeElement = element
  }

  /** True for the first element of the view that asks. Never on a phone, where the keyboard would open. */
  canAutoFocus(): boolean {
    if (this.alreadyAutoFocused || this.client.mainFrame.device.isMobile) return false
    this.alreadyAutoFocused = true
    return true
  }

  /**
   * The element that a key activates. The search goes from this view to those around it. A caller who passes the set of
   * visited ids goes on with the views around by himself.
   */
  findElementToActivate(key: string, checked?: Set<string>): Element | undefined {
    if (checked) return this.searchKey(key, checked)
    const visited = new Set<string>()
    for (const around of this.outwards(visited)) {
      const found = around.findElementToActivate(key, visited)
      // The key belongs to the active element, even when that is hidden or disabled.
      if (found || ('activeElement' in around && around.activeElement?.cmdKey === key)) return found
    }
    return undefined
  }

  appendChildObject(child: TreeNode, node: HTMLElement): void {
    // This view is inside another one, whose layout places its widgets.
    if (this.parent) this.parent.appendChildObject(child, node)
    else this.domObj.append(node)
  }

  onRemoveChildObject(_child: TreeNode): void {}

  /** A view is seen with what is around it. */
  takeVisibility(element: Element, isShown: boolean, _child: TreeNode): boolean {
    return this.parent ? this.parent.takeVisibility(element, isShown, this) : isShown
  }

  ne(): number {
    return this.elements.length
  }

  /** The view and everything below it, parents first; with a class, only its instances. */
  getElements<T extends TreeNode = TreeNode>(kind?: NodeClass<T>): T[] {
    const below = this.elements.flatMap((child) => child.getElements(kind))
    return !kind || this instanceof kind ? [this as TreeNode as T, ...below] : below
  }

  getRootObject(): HTMLElement | undefined {
    return this.elements[0]?.getRootObject()
  }

  rootNodes(): HTMLElement[] {
    return this.elements.flatMap((child) => child.rootNodes())
  }

  /** The view that contains all others around this one. */
  getRootView(): View {
    const around = this.parent && 'view' in this.parent ? this.parent.view : undefined
    return around && around !== this ? around.getRootView() : this
  }

  visibilityChanged(visible: boolean): void {
    for (const child of this.elements) child.visibilityChanged(visible)
  }

  onResize(event?: Event): void {
    for (const child of this.elements) child.onResize(event)
  }

  private buildDialog(description: ViewDescription): void {
    const dialog = {
      name: 'dialog',
      id: `${this.id}-modal`,
      class: this.client.dialogClass,
      options: description.options,
    }
    this.dialog = this.createElement(dialog, this, this) as DialogElement
    this.domObj = this.dialog.domObj
  }

  private createFirstChild(entry: ChildEntry): void {
    if (isInsertEntry(entry)) this.insertBefore({ ...entry, child: startingHidden(entry.child) })
    else this.elements.push(this.createElement(startingHidden(entry), this, this))
  }

  /** This view and everything around it, except what was visited already. */
  private *outwards(visited: ReadonlySet<string>): Iterable<TreeNode> {
    yield this
    for (let around = viewAround(this.parent); around; around = viewAround(around.parent)) {
      if (!visited.has(around.id)) yield around
    }
  }

  private searchKey(key: string, checked: Set<string>): Element | undefined {
    checked.add(this.id)
    const active = this.activeElement
    if (active?.cmdKey === key) return active.enabled && isShown(active.domObj) ? active : undefined
    if (active) checked.add(active.id)
    return firstOf(this.elements, (child) => child.findElementToActivate(key, checked))
  }

  /** The development preview shows a feedback form, and needs to know which view is open. */
  private tellPreview(viewId?: string): void {
    if (!this.client.mainFrame.feedbackEnabled) return
    postToPreview({ type: 'viewChanged', ...(viewId && { viewId }) })
  }
}

/** A widget that has come late is built around what was there before. */
function takeOver(child: TreeNode, parent: ElementParent): TreeNode {
  const before = child.parent
  if (before) before.elements = before.elements?.filter((other) => other !== child) ?? []
  child.parent = parent
  if (child instanceof View) child.domObj = parent.domObj
  for (const node of child.rootNodes()) parent.appendChildObject(child, node)
  return child
}

/** When a child fails, what there is of it stays on the page. It must go with its parent. */
function buildChild<D>(
  child: TreeNode & { build: (description: D) => void },
  description: D,
  parent: ElementParent,
): TreeNode {
  try {
    child.build(description)
  } catch (error) {
    if (child.domObj) (parent.elements ??= []).push(child)
    throw error
  }
  return child
}

/** An element with an enter animation is hidden at first. It is shown with {`visible`: true}. */
export function startingHidden<T extends ElementDescription | ViewDescription>(description: T): T {
  return isViewDescription(description) ? description : { ...description, startHidden: true }
}

export function showAfterStart(child: TreeNode): void {
  if (!('startHidden' in child) || !child.startHidden) return
  child.startHidden = false
  child.updateElement({ visible: true })
}

function viewAround(parent: ElementParent | undefined): ElementParent | undefined {
  return parent && 'view' in parent ? parent.view : parent
}
