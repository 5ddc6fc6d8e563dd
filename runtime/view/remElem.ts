// The application side's half of a widget. Handlers read and assign plain properties, and each change reaches the
// renderer on the next turn. Children are members of the element under their names. All code uses an element through
// its wrapper, which notices assignments: the constructor returns it.

import type { AnimationDefinition, SegmentAnimation } from '../../common/animations'
import type { CallbackAnswer, ClientEvent, PropertyChange } from '../../common/protocol'
import type { Report, Reports } from '../../common/widgetTable'
import type { KeyEventOptions, RequirementList } from '../../common/screens'
import type { Session } from './session'
import { buildElement, mergeDescription } from './buildElement'
import { changeFromClient } from './clientChanges'
import type { ClientEcho } from './clientChanges'
import { askClient, callClient, dropQuestions, takeAnswer } from './clientMethods'
import type { Question } from './clientMethods'
import type { ElementDescription, SentElement, StyleRecord } from './description'
import { wrapElement } from './elementWrapper'
import { applyAccessRules, clearAccessRules } from './accessRules'
import type { AccessRule, FixedProperty } from './accessRules'
import { cloneElement, insertChild, letGo, removeChild } from './elementTree'
import type { ClickEvent, GestureEvent, KeyEvent, PageEvent } from '../../common/events'
import { observeFormula } from './formula'
import type { Formula } from './formula'
import { insertDesign, removeDesign } from './liveUpdate'
import type { InsertedDesign } from './liveUpdate'
import type { ObservedObject } from './observer'
import { sentForm } from './sentForm'
import { TreeNode } from './treeNode'
import type { CloneMap, TreeParent } from './treeNode'
import type { View } from './view'

/** What an element needs of the data map that fills it. */
export interface BoundDataMap extends TreeNode {
  readonly count: number
  initElement(id?: string): void
  chgData(operation: unknown): unknown
  search(text: unknown): Promise<void>
}

/** What an element needs of the data row that it shows. */
export interface BoundDataRow {
  /** `isEcho`: the user has changed nothing. The renderer tells what the application side has set. */
  chgProp(element: RemElem, name: string, value: unknown, isEcho?: boolean): unknown
  /** The user has put the element elsewhere in its list. `place`: the row's new one, if the list only has rows near the screen. */
  followElement(element: RemElem, place: number): void
}

/** The records that the element of a form has shown. */
export interface DataTurn {
  /** How often it has gone on to the next one. The renderer says with each change to which turn it belongs. */
  count: number
  /** The rows that it has shown before, by their turns. They take what was entered while the page still showed them. */
  readonly earlier: Map<number, BoundDataRow>
}

/** A place on the page, in pixels. */
export interface ClientRect {
  x: number
  y: number
  width: number
  height: number
  top: number
  right: number
  bottom: number
  left: number
}

/** How a widget shows the value of a column that is linked to it. */
export interface Showing {
  property: string
  /** The format in which the property holds dates. */
  dateFormat?: string | undefined
}

/** For a widget that shows every value in the same property. */
export const shownBy =
  (property: string): (() => Showing) =>
  () => ({ property })

export class RemElem extends TreeNode {
  /** The properties that a renderer may change. A widget class adds its own to those of its parent. */
  static readonly reports: Reports = {
    scrollTop: 'state',
    scrollLeft: 'state',
    clientWidth: 'state',
    clientHeight: 'state',
  }

  /** That of the widget's node, where it is always the same. */
  static readonly tag?: string

  /** Others than the user cause its events, too. */
  static readonly tellsHidden?: boolean

  /** `element`: an element of this class. */
  static showingOf(_element: RemElem): Showing {
    return { property: 'innerText' }
  }

  // --- Kept by the runtime, never sent (see `internalProperties`) ---
  readonly app: Session
  view: View
  parent: TreeParent | null
  elements?: TreeNode[]
  /** Animations that play when something happens to the element. */
  animations: (AnimationDefinition | string)[] = []
  /** The data map that fills the element, or whose rows a list box shows. */
  dataMap: BoundDataMap | null = null
  /**
   * For a copy of a row template: the row and the group that it shows. Elements of designs can be called "row" and
   * "group", so these have longer names.
   */
  dataRow: BoundDataRow | null = null
  dataGroup: object | null = null
  /** For an element of a form. */
  dataTurn?: DataTurn
  acsRules: Record<string, AccessRule> | null = null
  definedProperties: FixedProperty[] = []
  /** False: changes aren't sent to the renderer. */
  sendChg = true
  /** True once the renderer knows the element. From then on changes are sent. */
  obs = false
  clid?: Map<string, ClientEcho>
  cbmap?: Map<string, Question>
  formulas?: Formula[]

  // --- Properties of every widget ---
  /** The widget's class in the renderer. */
  class!: string
  visible = true
  style: StyleRecord = {}
  className?: string
  innerText?: string | null
  /**
   * Scripts are taken out, but styles in it reach the whole page. A mail or anything else from strangers belongs into a `frame`,
   * which has this property, too.
   */
  innerHTML?: string | null
  title?: string
  /** Of containers, only those with the tag "fieldset" disable what they hold. */
  disabled?: boolean
  readOnly?: boolean
  tabIndex?: number
  errorText?: string | null
  /** Shows the error text in a popup while the element has the focus. */
  usePopupError?: boolean
  tooltip?: string | object
  autoFocus?: boolean
  /** Least time between two accepted clicks, in milliseconds. */
  debouncingTimeout?: number
  /** False switches every animation of the element off. */
  animate?: boolean
  /** Where the element stands in a list item: "left" or "right", and "inner", "outer" or "wrapper". */
  itemSide?: string
  /** Place in a virtual list. */
  rownum?: number
  /** A side pane reports this when it stands beside the content. */
  exposed?: boolean
  /** Hides the element's texts from guests of a shared session. */
  ds?: boolean
  customNavigation?: boolean
  scrollTop?: number
  scrollLeft?: number
  /** The sizes on the page, as the last scroll has reported them. */
  clientWidth?: number
  clientHeight?: number

  // --- Events. `element` is the one the event happened on: the copy, for a row template ---
  onClick?(event: ClickEvent, element: this): unknown
  onDblclick?(event: ClickEvent, element: this): unknown
  onContextmenu?(event: ClickEvent, element: this): unknown
  onFocus?(event: PageEvent, element: this): unknown
  onBlur?(event: PageEvent, element: this): unknown
  onKey?(event: KeyEvent, element: this): unknown
  onScroll?(event: PageEvent, element: this): unknown
  onSwipe?(event: GestureEvent, element: this): unknown
  onPinch?(event: GestureEvent, element: this): unknown
  onRotate?(event: GestureEvent, element: this): unknown
  onPan?(event: GestureEvent, element: this): unknown
  onEndAnimation?(event: unknown, element: this): unknown

  /** Only records its arguments. `build` makes the element and its children from a description. */
  constructor(view: View, parent: TreeParent | null = view) {
    super()
    this.app = view.app
    this.view = view
    this.parent = parent
    return wrapElement(this)
  }

  build(description: ElementDescription): this {
    buildElement(this, description)
    return this
  }

  /** A property by its name, for code that gets the name as a value. */
  get(name: string): unknown {
    return (this as unknown as Record<string, unknown>)[name]
  }

  set(name: string, value: unknown): void {
    ;(this as unknown as Record<string, unknown>)[name] = value
  }

  // --- The tree ---

  override getConfig(): SentElement {
    return sentForm(this)
  }

  /** Places the child before the one with the id `sibling`, or at the end, and tells the renderer. */
  insertBefore(child: TreeNode, sibling?: string | null, requirements?: RequirementList): void {
    insertChild(this, child, sibling, requirements)
  }

  appendChild(child: TreeNode, requirements?: RequirementList): void {
    insertChild(this, child, null, requirements)
  }

  /** Closes the child, removes it and tells the renderer. Does nothing for other nodes. */
  removeChild(child: TreeNode, triggerAnimation?: boolean): void {
    removeChild(this, child, triggerAnimation)
  }

  /** Its new parent calls this. */
  letGo(child: TreeNode): void {
    letGo(this, child)
  }

  insertBeforeIDE(inserted: InsertedDesign): void {
    insertDesign(this, this.view, inserted)
  }

  removeChildIDE(child: { id: string }): void {
    removeDesign(this, child)
  }

  /**
   * A copy of the element and its children with new ids, without a place in the tree. `map` gets each copy under the id
   * of its source.
   */
  override clone(map?: CloneMap, view: View = this.view): this {
    return cloneElement(this, map, view)
  }

  /** Closes the element and its children. Whoever removes it tells the renderer. */
  override close(): void {
    for (const child of this.elements ?? []) child.closeWithParent()
    this.app.eleMap.delete(this.id)
    dropQuestions(this)
    for (const formula of this.formulas ?? []) formula.end()
    this.obs = false
  }

  override applyDefaults(description: ElementDescription): void {
    mergeDescription(this, description)
  }

  override setParent(view: View, parent: TreeParent): void {
    this.view = view
    this.parent = parent
    for (const child of this.elements ?? []) child.setParent(view, this)
  }

  isChildOf(ancestor: TreeParent): boolean {
    return this.parent !== null && (this.parent === ancestor || this.parent.isChildOf(ancestor))
  }

  override attachObservers(on: boolean, children = false): void {
    if (this.obs === on) return
    this.obs = on
    if (children) for (const child of this.elements ?? []) child.attachObservers?.(on, true)
  }

  override sendChanges(on: boolean): void {
    this.sendChg = on
    for (const child of this.elements ?? []) child.sendChanges?.(on)
  }

  override setIsOpen(isOpen: boolean): void {
    // It may have been taken away before.
    if (isOpen) {
      this.app.eleMap.set(this.id, this)
      for (const formula of this.formulas ?? []) formula.begin()
    }
    for (const child of this.elements ?? []) child.setIsOpen?.(isOpen)
  }

  override setDataRow(row: BoundDataRow | null): void {
    this.dataRow = row
    for (const child of this.elements ?? []) child.setDataRow?.(row)
  }

  override setDataGroup(group: object | null): void {
    this.dataGroup = group
    for (const child of this.elements ?? []) child.setDataGroup?.(group)
  }

  override allRequirements(all: RequirementList): void {
    for (const child of this.elements ?? []) child.allRequirements?.(all)
  }

  override allElements(list: TreeNode[]): void {
    list.push(this)
    for (const child of this.elements ?? []) child.allElements?.(list)
  }

  override getSubviews(list: View[]): void {
    for (const child of this.elements ?? []) {
      if (child.isView()) list.push(child)
      else child.getSubviews?.(list)
    }
  }

  override getElementsByPid(pid: string, list: TreeNode[]): void {
    if (this.pid === pid) list.push(this)
    for (const child of this.elements ?? []) child.getElementsByPid?.(pid, list)
  }

  // --- What comes from the renderer ---

  /** Calls the handler of the event and gives its result, which is a promise when the handler is asynchronous. */
  handleEvent(event: ClientEvent): unknown {
    switch (event.id) {
      case 'chgProp':
        return this.chgProp(event.content as PropertyChange)
      case 'chgData':
        return this.chgData(event.content)
      case 'cb':
        return this.cb(event.content as CallbackAnswer | undefined)
      case 'close':
        return this.close()
      default:
        return this.fire(event.id, event.content)
    }
  }

  /** Calls the handler of that name, if the app has set one. */
  fire(name: string, content?: unknown): unknown {
    if (!Object.hasOwn(this, name)) return undefined
    const handler = this.get(name)
    return typeof handler === 'function' ? (handler.call(this, content, this) as unknown) : undefined
  }

  chgProp(change: PropertyChange): void {
    changeFromClient(this, change)
  }

  /** How the renderer may report the property; undefined when it may not. */
  reportOf(name: unknown): Report | undefined {
    const { reports } = this.constructor as typeof RemElem
    return typeof name === 'string' && Object.hasOwn(reports, name) ? reports[name] : undefined
  }

  /** Whether it may tell something now: what nobody sees, nobody can use. */
  canTell(): boolean {
    return (this.constructor as typeof RemElem).tellsHidden === true || this.isVisible()
  }

  chgData(operation: unknown): unknown {
    return this.dataMap?.chgData(operation)
  }

  cb(response: CallbackAnswer | null | undefined): void {
    takeAnswer(this, response)
  }

  /** Whether the user can see the element: neither it nor an element around it is hidden. */
  isVisible(): boolean {
    const parent = this.parent instanceof RemElem ? this.parent : null
    if (this.visible) return parent?.isVisible() ?? true
    return parent?.exposed === true && parent.isVisible()
  }

  // --- Class names ---

  containsClass(name: string): boolean {
    return (this.className ?? '').split(' ').includes(name.trim())
  }

  addClass(name: string): void {
    if (name.trim() && !this.containsClass(name))
      this.className = [this.className, name.trim()].filter(Boolean).join(' ')
  }

  removeClass(name: string): void {
    if (!name.trim() || !this.containsClass(name)) return
    const names = (this.className ?? '').split(' ')
    names.splice(names.indexOf(name.trim()), 1)
    this.className = names.filter(Boolean).join(' ')
  }

  toggleClass(name: string, status = !this.containsClass(name)): void {
    if (status) this.addClass(name)
    else this.removeClass(name)
  }

  // --- Access rules ---

  override applyRules(): void {
    applyAccessRules(this)
    for (const child of this.elements ?? []) child.applyRules?.()
  }

  override clearRules(): void {
    clearAccessRules(this)
    for (const child of this.elements ?? []) child.clearRules?.()
  }

  // --- Methods of the widget. They run after the property changes and insertions of the same turn ---

  focus(): void {
    callClient(this, 'focus')
  }

  blur(): void {
    callClient(this, 'blur')
  }

  click(): void {
    callClient(this, 'click')
  }

  /** Without a value the attribute is removed. */
  setAttribute(name: string, value?: string | null): void {
    callClient(this, 'setAttribute', [name, value])
  }

  enableKeyEvent(options: KeyEventOptions): void {
    callClient(this, 'enableKeyEvent', [options])
  }

  getBoundingClientRect(): Promise<ClientRect> {
    return askClient(this, 'getBoundingClientRect')
  }

  /** A text is the JSON of an animation. */
  addAnimation(animation: AnimationDefinition | string): void {
    this.animations = [...this.animations, animation]
  }

  playAnimation(animation: SegmentAnimation): void {
    callClient(this, 'playAnimation', JSON.stringify(animation))
  }

  /** Takes an animation back. Without an argument it is the one that was played last. */
  revertAnimation(animation?: SegmentAnimation): void {
    callClient(this, 'revertAnimation', animation ? JSON.stringify(animation) : '')
  }

  pauseAnimation(): void {
    callClient(this, 'pauseAnimation')
  }

  resumeAnimation(): void {
    callClient(this, 'resumeAnimation')
  }

  stopAnimation(): void {
    callClient(this, 'stopAnimation')
  }

  resetAnimation(): void {
    callClient(this, 'resetAnimation')
  }

  /** What the debug trace shows. With a level above 0 it includes the children. */
  override getDebugInfo(childLevel = 0): object {
    const info = { _class: this.class, _name: this.name }
    if (childLevel <= 0) return info
    const elements = this.elements?.map((child) => child.getDebugInfo?.(childLevel - 1))
    return { ...info, row: this.dataRow ?? undefined, elements }
  }

  /** Sets a property to the result of `formula` whenever `property` of the object has changed. */
  addFormula(name: string, object: ObservedObject, property: string, formula: () => unknown): void {
    observeFormula(this, name, object, property, formula)
  }
}

export function showingOf(element: RemElem): Showing {
  return (element.constructor as typeof RemElem).showingOf(element)
}
