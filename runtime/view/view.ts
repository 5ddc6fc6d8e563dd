// A screen: a tree of elements, data maps, timers and nested screens that is shown and closed as a whole. The app's
// screens are made with `screenOf`. The constructor only records. `createView` then calls `build`, which makes the tree
// and calls the screen's hooks.

import { generateUID24 } from '../../common/ids'
import type { ClientEvent } from '../../common/protocol'
import type { RequirementList, ViewOptions } from '../../common/screens'
import { nextTurn } from '../../common/turns'
import type { Session } from './session'
import { holdsDocuments } from './documentNews'
import { replaceKeys } from './styleStatements'
import { inBackground } from '../errors/inBackground'
import { applyAccessRules, clearAccessRules } from './accessRules'
import type { AccessRule, FixedProperty } from './accessRules'
import { designId, mergeChildren, nameNode, setFromDesign } from './buildElement'
import type { ElementDescription, OpenOptions, SentView, ViewDesign } from './description'
import { insertChild, letGo, removeChild } from './elementTree'
import { insertDesign, removeDesign } from './liveUpdate'
import type { InsertedDesign } from './liveUpdate'
import { RemElem } from './remElem'
import type { BoundDataRow } from './remElem'
import { sentChildren } from './sentForm'
import { Timer } from './timer'
import { TreeNode } from './treeNode'
import type { CloneMap, TreeParent } from './treeNode'
import { widgetClass } from './widgets'

/** The options that the renderer's dialog reads. */
const viewOptions = [
  'mode',
  'modal',
  'position',
  'autoclose',
  'timeout',
  'ref',
  'extcls',
  'width',
  'height',
] as const satisfies (keyof ViewOptions)[]

/** A nested screen's description has these entries, which are no properties of the screen. */
const NOT_FOR_THE_SCREEN: ReadonlySet<string> = new Set(['id', 'oid', '_xc', 'child', 'req', 'class'])

export interface ViewClass<V extends View = View> {
  new (app: Session): V
  readonly designs: readonly ViewDesign[]
}

export class View extends TreeNode {
  /** The designs of which the screen is made. A page template comes first. */
  static designs: readonly ViewDesign[] = []

  elements: TreeNode[] = []
  /** The element or view in which a nested screen stands. */
  parent: TreeParent | null = null
  /** The screen's name in the class registry. */
  className = ''
  requirements: RequirementList = {}
  opt?: ViewOptions
  /** Id of the view that opened this one. */
  owner?: string
  isOpen = false
  dataRow: BoundDataRow | null = null
  dataGroup: object | null = null
  acsRules: Record<string, AccessRule> | null = null
  definedProperties: FixedProperty[] = []
  private closing = false
  private closedBeforeOpening = false
  private shown = true
  private orphaned = false
  private definition?: ElementDescription
  private isBound = false
  /** The functions that the screen has made itself. */
  private ownFunctions: ReadonlyMap<string, unknown> = new Map()

  /** The screen's own part of the construction: creates its data maps and binds its handlers. */
  onBuild?(): void
  /** Each screen says itself with which options it is opened. */
  onLoad?(options: never): unknown
  /** Set by whoever holds the screen, to hear when it has closed. */
  onClosed?(): void
  /** May keep the screen open by answering false. */
  onClose?(info: unknown): unknown
  onMessage?(message: unknown): unknown
  /** A screen that this one opened has closed. */
  onBack?(sender: View, info: unknown): unknown
  onActivate?(): unknown
  onResize?(event: unknown): unknown
  /** The hook may set `skip`: the change then doesn't reach the screen's data maps, documents and nested screens. */
  onDocUpdate?(document: object, options: { skip: boolean }): unknown

  constructor(readonly app: Session) {
    super()
  }

  /**
   * The session's only instance of this class, with all its operations: `Main.of(session)?.showMenu()`. The first call
   * opens it. Nothing when the application has no such screen.
   */
  static of<V extends View>(this: ViewClass<V>, app: Session): V | undefined {
    return app.getDefaultInstance(nameOf(this)) as V | undefined
  }

  /** Shows the session's only instance of this class. The first call makes it. */
  static show<V extends View>(this: ViewClass<V>, app: Session, options?: OpenOptions): V | null {
    const name = nameOf(this)
    const instance = app.getDefaultInstance(name, options) as V | undefined
    if (!instance)
      app.dttobj.addWarning(name, `There is no screen ${name}: the application has to register it`)
    return instance?.show(options) ?? null
  }

  /** These three do nothing when the session has no instance of the class. */
  static async close(this: ViewClass, app: Session, info?: unknown): Promise<boolean> {
    return (await openInstance(this, app)?.close(info)) ?? true
  }

  static refreshRules(this: ViewClass, app: Session): void {
    openInstance(this, app)?.refreshRules()
  }

  static allElements(this: ViewClass, app: Session, list: TreeNode[]): void {
    openInstance(this, app)?.allElements(list)
  }

  /** Second step of the construction, run once by `createView`. */
  build(definition?: ElementDescription, options?: OpenOptions): void {
    const designs = (this.constructor as ViewClass).designs
    this.id = generateUID24()
    this.app.eleMap.set(this.id, this)
    for (const design of designs) {
      this.className = design.name
      this.pid = design.id ?? design.name
      this.requirements = { ...this.requirements, ...design.req }
      mergeChildren(this, this, design.elements)
    }
    this.onBuild?.()
    if (options) this.takeOptions(options)
    if (definition) this.applyDefaults(definition)
    for (const child of this.elements) child.bindData?.()
    this.isBound = true
    this.app.acs?.applyRules(this)
    // The screen is shown at once, while it still loads.
    inBackground(this.app, () => this.onLoad?.((options ?? {}) as never))
    this.ownFunctions = new Map(functionsOf(this))
  }

  /** Adds a node that the screen makes itself, such as a data map. Only those of `onBuild` are bound to their elements. */
  addPart<N extends TreeNode>(part: N): N {
    if (!this.elements.includes(part)) this.elements.push(part)
    nameNode(this, part)
    if (this.isBound) nextTurn(() => this.warnOfUnbound(part))
    return part
  }

  /** A map that only holds rows needs no elements, and so no `onBind`. */
  private warnOfUnbound(part: TreeNode): void {
    if (!part.onBind) return
    const name = part.name ?? 'A list or form'
    const text = `${name} of ${this.className} shows nothing, and takes nothing: it was made after onBuild`
    this.app.dttobj.addWarning(this.pid ?? '', text)
  }

  /** Makes what a design describes: an element, a nested screen or a timer. */
  createNode(description: ElementDescription, parent: TreeParent): TreeNode {
    if (description.child) {
      const view = this.app.createView({ ...description, id: designId(parent, description) })
      view.setParent(this, parent)
      return view
    }
    if (description.class === 'Timer') return new Timer(this, description, parent)
    return new (widgetClass(this.app.application, description))(this, parent).build(description)
  }

  /** Opens the screen, or makes it visible again. Null when it has closed itself before it opened. */
  show(options?: OpenOptions): this | null {
    if (this.isOpen) {
      this.visible = true
      return this
    }
    if (this.closedBeforeOpening) return null
    if (options) this.takeOptions(options)
    if (!this.parent && !this.app.views.includes(this)) this.app.views.push(this)
    this.app.sendCommands([{ id: 'openView', cnt: this.getConfig(true) }])
    this.setIsOpen(true)
    return this
  }

  /** Closes the screen; `info` goes to its `onClose` and to the owner's `onBack`. False when `onClose` refused. */
  async close(info?: unknown): Promise<boolean> {
    if (this.closing) return false
    this.closing = true
    let closes = this.orphaned
    try {
      const answer = this.onClose?.(info)
      // Only waits when it must, so that the changes of the closing are sent with the commands of this turn.
      closes = (answer instanceof Promise ? await answer : answer) !== false || this.orphaned
    } finally {
      if (closes) this.finishClose(info)
      else this.closing = false
    }
    return closes
  }

  /** The holder of the screen has gone, so `onClose` can't keep it open. */
  override closeWithParent(info?: unknown): void {
    this.orphaned = true
    inBackground(this.app, () => this.close(info))
  }

  private finishClose(info: unknown): void {
    const { app } = this
    for (const child of this.elements) child.closeWithParent(true)
    app.eleMap.delete(this.id)
    app.views = app.views.filter((view) => view !== this)
    for (const [id, { view }] of app.leftFields) if (view === this) app.leftFields.delete(id)
    if (app.defaultInstance.get(this.className) === this) app.defaultInstance.delete(this.className)
    const owner = app.eleMap.get(this.owner ?? '')
    if (owner instanceof View) inBackground(app, () => owner.onBack?.(this, info))
    if (this.isOpen) {
      this.isOpen = false
      app.sendCommands([{ id: 'closeView', cnt: { id: this.id } }])
      // Until the next turn another call of `close` is ignored, for example by the one who also removes the screen.
      nextTurn(() => (this.closing = false))
    } else {
      this.closedBeforeOpening = true
      nextTurn(() => (this.closedBeforeOpening = false))
    }
    this.onClosed?.()
  }

  activate(): void {
    inBackground(this.app, () => this.onActivate?.())
    this.app.sendCommands([{ id: 'activateView', cnt: { id: this.id } }])
  }

  /** Gives what the other screen's `onMessage` answers. */
  sendMessage(view: View, message: unknown): unknown {
    return view.onMessage?.(message)
  }

  /** Hiding a screen hides all its parts; showing it shows them all. */
  get visible(): boolean {
    return this.shown
  }

  set visible(visible: boolean) {
    if (visible === this.shown) return
    this.shown = visible
    for (const child of this.elements)
      if (child instanceof RemElem || child instanceof View) child.visible = visible
  }

  /** The view around a nested screen. */
  get view(): View | undefined {
    return this.parent instanceof View ? this.parent : this.parent?.view
  }

  // --- The tree ---

  override getConfig(withRequirements = false): SentView {
    const elements = sentChildren(this.elements)
    const requirements = { ...this.requirements }
    if (withRequirements) this.allRequirements(requirements)
    const req = replaceKeys(requirements, this.app.theme)
    return { id: this.id, req, elements, type: 'view', options: this.opt }
  }

  insertBefore(child: TreeNode, sibling?: string | null, requirements?: RequirementList): void {
    insertChild(this, child, sibling, requirements)
  }

  appendChild(child: TreeNode, requirements?: RequirementList): void {
    this.insertBefore(child, null, requirements)
  }

  removeChild(child: TreeNode): void {
    removeChild(this, child)
  }

  letGo(child: TreeNode): void {
    letGo(this, child)
  }

  insertBeforeIDE(inserted: InsertedDesign): void {
    insertDesign(this, this, inserted)
  }

  removeChildIDE(child: { id: string }): void {
    removeDesign(this, child)
  }

  /** Another screen of the same class, built in the same way, with the handlers that others have given this one. */
  override clone(map?: CloneMap): View {
    const copy = this.app.createView(this.definition ?? { class: this.className })
    map?.set(this.id, copy)
    copy.name = this.name
    copy.opt = this.opt
    copy.owner = this.owner
    copy.parent = this.parent
    copy.visible = this.visible
    for (const [name, value] of functionsOf(this))
      if (value !== this.ownFunctions.get(name)) Reflect.set(copy, name, value)
    return copy
  }

  /** Applies what the screen around this one says of it. */
  override applyDefaults(definition: ElementDescription): void {
    this.definition = definition
    if (definition.id) this.pid = definition.id
    for (const [name, value] of Object.entries(definition))
      if (!NOT_FOR_THE_SCREEN.has(name)) setFromDesign(this, name, value)
    mergeChildren(this, this, definition.child?.elements ?? [])
  }

  override setParent(_view: View, parent: TreeParent): void {
    this.parent = parent
    for (const child of this.elements) child.setParent(this, this)
  }

  isChildOf(ancestor: TreeParent): boolean {
    return this.parent !== null && (this.parent === ancestor || this.parent.isChildOf(ancestor))
  }

  /** Once a screen is open, its changes and those of its nested screens are sent. */
  override setIsOpen(isOpen: boolean): void {
    if (isOpen && !this.isOpen) {
      // It may have been closed before.
      this.app.eleMap.set(this.id, this)
      this.closing = this.orphaned = false
    }
    this.isOpen = isOpen
    for (const child of this.elements) child.setIsOpen?.(isOpen)
    if (isOpen) this.attachObservers(true, true)
  }

  override attachObservers(on: boolean, children?: boolean): void {
    for (const child of this.elements) child.attachObservers?.(on, children)
  }

  override sendChanges(on: boolean): void {
    for (const child of this.elements) child.sendChanges?.(on)
  }

  override setDataRow(row: BoundDataRow | null): void {
    this.dataRow = row
    for (const child of this.elements) child.setDataRow?.(row)
  }

  override setDataGroup(group: object | null): void {
    this.dataGroup = group
    for (const child of this.elements) child.setDataGroup?.(group)
  }

  /** Where two requirements have the same address, the first one counts. */
  override allRequirements(all: RequirementList): void {
    for (const [address, requirement] of Object.entries(this.requirements)) all[address] ??= requirement
    for (const child of this.elements) child.allRequirements?.(all)
  }

  override allElements(list: TreeNode[]): void {
    for (const child of this.elements) child.allElements?.(list)
  }

  override getSubviews(list: View[]): void {
    for (const child of this.elements) {
      if (child instanceof View) list.push(child)
      else child.getSubviews?.(list)
    }
  }

  override getElementsByPid(pid: string, list: TreeNode[]): void {
    if (this.pid === pid) list.push(this)
    for (const child of this.elements) child.getElementsByPid?.(pid, list)
  }

  override isView(): this is View {
    return true
  }

  // --- What reaches the screen from outside ---

  /** The renderer may only ask the screen to close. */
  handleEvent(event: ClientEvent): unknown {
    return event.id === 'close' ? this.close(event.content) : undefined
  }

  /** A document has changed: the screen, its data and the screens nested in it hear of it. */
  override handleDocUpdate(document: object): void {
    const options = { skip: false }
    inBackground(this.app, () => this.onDocUpdate?.(document, options))
    if (options.skip) return
    for (const value of Object.values(this) as unknown[])
      if (value !== this.app && !(value instanceof View) && holdsDocuments(value))
        value.handleDocUpdate(document)
    const nested: View[] = []
    this.getSubviews(nested)
    for (const view of nested) view.handleDocUpdate(document)
  }

  // --- Access rules ---

  override applyRules(): void {
    applyAccessRules(this, (rule) => this.follow(rule.element ?? []))
    for (const child of this.elements) child.applyRules?.()
  }

  refreshRules(): void {
    clearAccessRules(this)
    for (const child of this.elements) child.clearRules?.()
    this.app.acs?.applyRules(this)
  }

  /** The object at the end of the path. Missing objects on the way are created. */
  private follow(path: readonly string[]): object {
    return path.reduce<object>((holder, name) => {
      if (!Reflect.get(holder, name)) Reflect.set(holder, name, {})
      return Reflect.get(holder, name) as object
    }, this)
  }

  override getDebugInfo(): object {
    return { _class: 'View', _name: this.className }
  }

  private takeOptions(options: OpenOptions): void {
    const given = viewOptions.filter((name) => name in options)
    this.opt = { ...this.opt, ...Object.fromEntries(given.map((name) => [name, options[name]])) }
    this.owner = options.owner ?? this.owner
  }
}

function functionsOf(view: View): [name: string, value: unknown][] {
  return (Object.entries(view) as [string, unknown][]).filter(([, value]) => typeof value === 'function')
}

function nameOf(viewClass: ViewClass): string {
  return viewClass.designs.at(-1)?.name ?? ''
}

function openInstance(viewClass: ViewClass, app: Session): View | undefined {
  const instance = app.defaultInstance.get(nameOf(viewClass))
  return instance instanceof View ? instance : undefined
}
