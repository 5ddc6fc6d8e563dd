// The base class of all widgets. One element stands for one element of a screen and owns one node of the page. A widget
// class overrides `createNode`. In `properties` it lists its own properties. One that overrides `updateElement` can also
// see all properties at once, and remove some before it calls the base. In `commands` it lists the operations that
// commands may call. Properties that nobody handles are assigned to the node, so the application side can set any
// property of it.

import type { AnimationDefinition, AnimationTrigger } from '../../common/animations'
import type { Client } from '../client'
import { declareCommands } from '../commands/clientObject'
import type { ClientObject } from '../commands/clientObject'
import type { ChildEntry, ElementDescription, InsertEntry, PropertySet } from './description'
import type { DesignMarks } from './designMarks'
import { readAnimation } from '../animation/definition'
import { AnimationPlayer } from '../animation/player'
import { attachAnimations, listenForTrigger, playTrigger } from '../animation/triggers'
import type { Happening, Movement } from '../animation/triggers'
import { changeTag, getDefaultProp, setAttribute, setProperty } from './attributes'
import type { PropertyChangeOptions } from './attributes'
import { checkError, closePopup, drawErrorPopup, setError } from './errors'
import type { ServerError } from './errors'
import { attachEvents, saveEvent } from './events'
import type { SavedEvent } from './events'
import { activate, blur, claimsKey, focus, giveFocus } from './focus'
import type { FocusRetry } from './focus'
import { makeReachable, pressByKey } from './keyPresses'
import { enableKeyEvent } from './keys'
import type { KeyListener } from './keys'
import { applyProperties, elementProperties, setNodeProperty } from './properties'
import type { PropertyTable } from './properties'
import { closeElement, createChildren, insertBefore, removeChild } from './tree'
import type { ClientEvent } from '../../common/protocol'
import type { KeyEventOptions } from '../../common/screens'
import { firstOf } from './lookups'
import { expandNames } from '../commands/nameExpansion'
import { addTooltip } from '../tooltip'
import type { Tooltip } from '../tooltip'
import type { View } from '../view'

/** What can stand in an element's or a view's list of children. */
export type TreeNode = Element | View
export type ElementParent = Element | View

export type NodeClass<T extends TreeNode> = abstract new (...args: never[]) => T

const NO_EVENTS: ReadonlySet<string> = new Set()
/** The properties in which a user enters something. */
const ENTERED: ReadonlySet<string> = new Set(['value', 'checked'])

export const elementCommands = declareCommands<Element>([
  'updateElement',
  'insertBefore',
  'removeChild',
  'focus',
  'blur',
  'click',
  'setRownum',
  'setAttribute',
  'setClassName',
  'setProperty',
  'enableKeyEvent',
  'getBoundingClientRect',
  'playAnimation',
  'revertAnimation',
  'stopAnimation',
  'resetAnimation',
  'pauseAnimation',
  'resumeAnimation',
])

export abstract class Element implements ClientObject {
  readonly client: Client
  readonly id: string
  readonly name: string
  readonly view: View
  parent: ElementParent
  /** The element's node. It exists from `build` on. */
  domObj!: HTMLElement
  /** A node around it, with what a swipe shows behind the element. */
  outerNode: HTMLElement | undefined
  elements: TreeNode[] | undefined

  /** Whether the element was last shown or hidden. Undefined before that. */
  visible: boolean | undefined
  /** The key that activates the element, in upper case. */
  cmdKey: string | undefined
  /** Row in a list that shows only a window of its rows. */
  rownum: number | undefined
  /** The number of all rows, in a list that only shows some of them. */
  rowCount: number | undefined
  /** How often the form around it has gone on to another record. */
  dataTurn?: number
  /** What the user has entered, by property: whether the page still shows that. */
  entered: Map<string, boolean> | undefined
  errorMessage: string | undefined
  srvError: ServerError | undefined
  errorPopup: Element | undefined
  usePopupError: boolean | undefined
  /** Shortest time in ms between two accepted clicks. */
  debouncingTimeout: number | undefined
  lastClickTime: number | undefined
  customNavigation: boolean | undefined
  tooltip: Tooltip | undefined
  /** The text of this element is hidden from guests of a shared session. */
  ds: boolean | undefined
  /** The class words that the application side has given the node. */
  classWords: string | undefined
  /** The element's place inside a list item. */
  itemSide: string | undefined
  /** False switches the element's animations off. */
  animate: boolean | undefined
  animations: AnimationDefinition[] | undefined
  movements: WeakMap<AnimationDefinition, Movement> | undefined
  /** What the element listens to for its animations. */
  triggers: Set<AnimationTrigger> | undefined
  /** Animations that are just showing the element, hiding it or taking it out of the page. */
  appearance: ReadonlySet<{ finish(): void }> | undefined
  /** The last animation that a command played. */
  currentAnimation: AnimationPlayer | undefined
  /** The element is hidden until its enter animation begins. */
  startHidden: boolean | undefined
  /** The node's display value from before it was hidden. */
  oldDisplay: string | undefined
  /** The application side wants to know when an animation ends. */
  sendEndAnimation: boolean | undefined
  design: DesignMarks | undefined
  /** Shows the error, where the widget has a place for it. */
  errorLine: { showError(message: string | undefined): void } | undefined
  /** The events that the application side wants. */
  asked: ReadonlySet<string> = NO_EVENTS
  /** The node's properties that hold handlers: "onclick". */
  pageHandlers: string[] | undefined
  /** Gestures that the element listens to. */
  touchEventsList: string[] | undefined
  keyListeners: KeyListener[] | undefined
  focusRetry: FocusRetry | undefined

  /** Only records the arguments and registers the element. The factory then calls `build`. */
  constructor(description: ElementDescription, parent: ElementParent, view: View) {
    this.client = view.client
    this.id = description.id
    this.name = description.name ?? description.n ?? ''
    this.parent = parent
    this.view = view
    this.client.eleMap.set(this.id, this)
  }

  get commands(): ReadonlySet<string> {
    return elementCommands
  }

  get properties(): PropertyTable {
    return elementProperties
  }

  /** Has the element's own text or markup. Widgets with several nodes have it where their children stand. */
  get textNode(): HTMLElement {
    return this.domObj
  }

  /** True for an element that a style sheet hides. It keeps its layout, so that it can be shown at once. */
  get keepsLayout(): boolean {
    return false
  }

  /** True when the log must not show what the element sends and receives. */
  get isSecret(): boolean {
    return false
  }

  /**
   * Builds the element once. The children come last, when the node stands in the page. The description is the record that
   * has arrived, so it must not be changed. Some of its names are short; `expandNames` gives the full ones.
   */
  build(description: ElementDescription): void {
    this.domObj = this.createNode(description)
    this.takeProperties(description)
    this.attachEvents(description.events)
    this.parent.appendChildObject(this, this.getRootObject())
    this.createChildren(description)
    makeReachable(this)
  }

  protected abstract createNode(description: ElementDescription): HTMLElement

  /**
   * Applies properties as they have arrived, without changing the record. The tables know the short names. Only other
   * code needs the full ones, in a record of its own.
   */
  takeProperties(given: PropertySet): void {
    const hasOwnWay = this.updateElement !== Element.prototype.updateElement
    if (hasOwnWay || given.clid || this.entered || this.client.editor) this.updateElement(expandNames(given))
    else applyProperties(this, given)
  }

  /** Applies properties. The set may be changed on the way. */
  updateElement(props: PropertySet): void {
    applyProperties(this, props)
  }

  /** Sets a property that isn't in the table. */
  setOther(name: string, value: unknown, _props: PropertySet): void {
    setNodeProperty(this, name, value)
  }

  /**
   * Removes properties that this renderer's own user has changed: the page shows them already, unless the app had set another
   * value before it heard of his, or he has entered it before the element left the page and came back.
   */
  purgeMyProp(props: PropertySet): void {
    const { id } = this.client
    for (const name of this.entered?.keys() ?? [])
      if (name in props && props.clid?.[name] !== id) this.entered!.set(name, false)
    for (const [name, sender] of Object.entries(props.clid ?? {}))
      if (sender === id && (this.entered?.get(name) ?? !ENTERED.has(name))) delete props[name]
  }

  /** Events that the widget sends itself. They aren't taken from the page's node. */
  protected get ownEvents(): readonly string[] {
    return []
  }

  /** Listens to events. */
  attachEvents(events: readonly string[] = []): void {
    if (events.length === 0) return
    this.asked = new Set([...this.asked, ...events])
    const { ownEvents } = this
    attachEvents(
      this,
      events.filter((name) => !ownEvents.includes(name)),
    )
  }

  /** From now on the session has several people. */
  onShared(): void {}

  /** Gives "prevent" where the page's own scripts must also get the click. */
  preventClickPolicy(): 'prevent' | undefined {
    return undefined
  }

  saveEvent(event: Event): SavedEvent | Event {
    return saveEvent(this.client, event)
  }

  /** Sends one event of this element. */
  sendEvent(id: string, content?: unknown): void {
    this.client.mainFrame.sendEvents([{ obj: this.id, id, content }])
  }

  /** An event for a list that is sent together. The list is empty when the application side doesn't want the event. */
  eventIfAsked(id: string, content?: unknown): ClientEvent[] {
    return this.asked.has(id) ? [{ obj: this.id, id, content }] : []
  }

  /** Answers a command that waits for a result. */
  sendResult(res: unknown, cbId: unknown): void {
    this.sendEvent('cb', { res, cbId })
  }

  /** The change events for these properties, with the present values of the field or node. The caller sends them. */
  sendProp(...names: string[]): ClientEvent[] {
    const own = this as unknown as Record<string, unknown>
    const node = this.domObj as unknown as Record<string, unknown>
    return names.map((name) => this.changeEvent(name, own[name] === undefined ? node[name] : own[name]))
  }

  /** `isEcho`: the app has set the value itself. */
  changeEvent(name: string, value: unknown, isEcho = false): ClientEvent {
    const { dataTurn } = this
    if (!isEcho && ENTERED.has(name)) (this.entered ??= new Map()).set(name, true)
    const content = {
      name,
      value,
      clid: this.client.id,
      ...(isEcho && { isEcho }),
      ...(dataTurn !== undefined && { dataTurn }),
    }
    return { obj: this.id, id: 'chgProp', content }
  }

  appendChildObject(_child: TreeNode, node: HTMLElement): void {
    this.domObj.append(node)
  }

  createChildren(description: { children?: ChildEntry[] }): void {
    createChildren(this, description)
  }

  insertBefore(entry: InsertEntry): TreeNode | undefined {
    return insertBefore(this, entry)
  }

  removeChild(content: { id: string; triggerAnimation?: boolean }): void {
    removeChild(this, content)
  }

  /** Removes the element from the tree. Only the topmost element removes its node from the page. */
  close(firstLevel = false, triggerAnimation = false): void {
    closeElement(this, firstLevel, triggerAnimation)
  }

  /** A child is about to leave. */
  onRemoveChildObject(_child: TreeNode): void {}

  /**
   * The application side shows or hides an element here. Gives whether people see it now: it may have to wait for its page.
   * `_child`: the element itself, or the view that it is in.
   */
  takeVisibility(_element: Element, isShown: boolean, _child: TreeNode): boolean {
    return isShown
  }

  /** A child was placed before a sibling. */
  onPositionChildObject(_position: number): void {}

  /** The outermost node. Widgets that consist of several nodes override this. */
  getRootObject(): HTMLElement {
    return this.outerNode ?? this.domObj
  }

  /** The child's nodes that stand in its parent's node. */
  rootNodes(): HTMLElement[] {
    return [this.getRootObject()]
  }

  setRownum(rownum: number): void {
    this.rownum = rownum
    this.updateListPosition()
  }

  updateListPosition(): void {
    let ancestor: ElementParent | undefined = this.parent
    while (ancestor && !('rowCount' in ancestor && ancestor.rowCount)) ancestor = ancestor.parent
    if (ancestor && 'moveToListPosition' in ancestor) ancestor.moveToListPosition(this)
  }

  /** Places a row's element. Only lists that show some of their rows need it. */
  moveToListPosition(_element: Element): void {}

  focus(): void {
    focus(this)
  }

  /** For a tap of the user, during which a phone opens its keyboard. */
  focusAtOnce(): void {
    giveFocus(this)
  }

  blur(): void {
    blur(this)
  }

  click(): void {
    this.domObj.click()
  }

  activate(): void {
    activate(this)
  }

  /** What keyboard users press where others tap on the element. Undefined when something inside does the same. */
  partForKeys(): HTMLElement | undefined {
    return this.domObj
  }

  /** True when the element uses the key itself, for editing or as a press. */
  handleKeyDown(event: KeyboardEvent): boolean {
    return pressByKey(this, event) || claimsKey(this.domObj, event)
  }

  /** Whether the element and what it holds may take a key. */
  get enabled(): boolean {
    return !('disabled' in this.domObj) || this.domObj.disabled !== true
  }

  /** Whether people may change its value. The application side takes no change from the others. */
  get takesInput(): boolean {
    return this.enabled && !this.isForReading && this.client.clientRole !== 'ro'
  }

  protected get isForReading(): boolean {
    return 'readOnly' in this.domObj && this.domObj.readOnly === true
  }

  /** The element that the key activates, in this subtree. */
  findElementToActivate(key: string, checked: Set<string>): Element | undefined {
    if (checked.has(this.id)) return undefined
    checked.add(this.id)
    if (this.visible === false || !this.enabled) return undefined
    if (this.cmdKey === key) return this
    return firstOf(this.elements, (child) => child.findElementToActivate(key, checked))
  }

  /** Whether the app's own rules decide where Tab and Enter move the focus. */
  handleCustomNavigation(): boolean {
    this.customNavigation ??=
      'handleCustomNavigation' in this.parent ? this.parent.handleCustomNavigation() : true
    return this.customNavigation
  }

  getFirstFocusableElement(): TreeNode | undefined {
    return this.elements?.find(hasInputNode)
  }

  getLastFocusableElement(): TreeNode | undefined {
    return this.elements?.findLast(hasInputNode)
  }

  getPrevFocusableElement(current: TreeNode): TreeNode | undefined {
    const position = this.elements?.indexOf(current) ?? -1
    return position < 0 ? this.elements?.at(-1) : this.elements?.[position - 1]
  }

  getNextFocusableElement(current: TreeNode): TreeNode | undefined {
    const position = this.elements?.indexOf(current) ?? -1
    return position < 0 ? undefined : this.elements?.[position + 1]
  }

  enableKeyEvent(options?: KeyEventOptions): void {
    enableKeyEvent(this, options)
  }

  setError(message: string | undefined, fromServer = false): void {
    setError(this, message, fromServer)
  }

  checkError(final = false): void {
    checkError(this, final)
  }

  drawErrorPopup(): void {
    drawErrorPopup(this)
  }

  closePopup(): void {
    closePopup(this)
  }

  addTooltip(tooltip: unknown): void {
    addTooltip(this, tooltip)
  }

  setAttribute(name: string, value?: unknown): void {
    setAttribute(this, name, value)
  }

  setClassName(text: string): void {
    this.domObj.setAttribute('class', text)
  }

  setProperty(options: PropertyChangeOptions): void {
    setProperty(this, options)
  }

  /** Takes a value as if the user had entered it. Fields that aren't those of the browser also tell it. */
  enter(name: string, value: unknown): void {
    this.updateElement({ [name]: value })
  }

  getDefaultProp(): string {
    return getDefaultProp(this.domObj)
  }

  /** Replaces the node by one of another tag, with its children, attributes, handlers and tooltip. */
  changeTag(tag: string): void {
    const before = this.domObj
    this.domObj = changeTag(before, tag)
    if (this.domObj === before) return
    for (const name of this.pageHandlers ?? []) Reflect.set(this.domObj, name, Reflect.get(before, name))
    this.tooltip = this.tooltip?.moveTo(this.domObj)
  }

  getBoundingClientRect(cbId: unknown): void {
    const { left, top, right, bottom, width, height } = this.getRootObject().getBoundingClientRect()
    this.sendResult({ left, top, right, bottom, width, height }, cbId)
  }

  // --- Animations ---

  attachAnimations(definitions: readonly unknown[]): void {
    attachAnimations(this, definitions)
  }

  /** Called with the first animation for this trigger. */
  addTrigger(trigger: AnimationTrigger): void {
    listenForTrigger(this, trigger)
  }

  onAnimationTrigger(trigger: AnimationTrigger, happening?: Happening): void {
    if (this.animations) playTrigger(this, trigger, happening)
    else happening?.onEnd?.()
  }

  playAnimation(animation: unknown): void {
    this.stopAnimation()
    this.currentAnimation = new AnimationPlayer(this, readAnimation(animation) ?? {})
    this.currentAnimation.play()
  }

  /** Plays an animation backwards. Without an argument it is the last one. */
  revertAnimation(animation: unknown): void {
    this.stopAnimation()
    const given = readAnimation(animation)
    if (given) this.currentAnimation = new AnimationPlayer(this, given)
    this.currentAnimation?.play(true)
  }

  stopAnimation(): void {
    this.currentAnimation?.stop()
  }

  resetAnimation(): void {
    this.currentAnimation?.reset()
  }

  pauseAnimation(): void {
    this.currentAnimation?.pause()
  }

  resumeAnimation(): void {
    this.currentAnimation?.resume()
  }

  /** In a shared session only the owner's renderer reports it. */
  onEndAnimation(segment: number, final: boolean, stopped: boolean, id = ''): void {
    if (this.sendEndAnimation && this.client.clientType !== 'guest')
      this.sendEvent('onEndAnimation', { segment, final, stopped, id })
  }

  /** The number of children. */
  ne(): number {
    return this.elements?.length ?? 0
  }

  /** The element and all its descendants, parents first; with a class, only its instances. */
  getElements<T extends TreeNode = TreeNode>(kind?: NodeClass<T>): T[] {
    const below = (this.elements ?? []).flatMap((child) => child.getElements(kind))
    return !kind || this instanceof kind ? [this as TreeNode as T, ...below] : below
  }

  isVisible(): boolean {
    if (this.visible !== true) return false
    let ancestor: ElementParent | undefined = this.parent
    while (ancestor) {
      if ('visible' in ancestor && ancestor.visible === false) return false
      ancestor = ancestor.parent
    }
    return true
  }

  visibilityChanged(visible: boolean): void {
    for (const child of this.elements ?? []) child.visibilityChanged(visible)
  }

  onResize(event?: Event): void {
    for (const child of this.elements ?? []) child.onResize(event)
    if (this.rownum !== undefined) this.updateListPosition()
  }

  /** A message of the native shell for which the element has registered. */
  handleRegisteredEvent(_message: unknown): void {}

  /** The properties that a recorded test may check. */
  getTestProperties(): string[] {
    return ['innerText', 'innerHTML', 'value', 'src', 'visible', 'className', 'disabled', 'enabled', 'style']
  }
}

function hasInputNode(child: TreeNode): boolean {
  return child.domObj.tagName === 'INPUT'
}
