// The editor of a running screen, for the development environment around the page. In edit mode people select elements, move
// them and drop new ones; in plan mode they put widgets together. The editor itself changes nothing: it tells the environment
// what they do. It works on the app from outside, so no app has it with it.

import type { Client } from '../client'
import type { ClientObject } from '../commands/clientObject'
import type { PropertySet } from '../element/description'
import type { Element } from '../element/element'
import type { ViewEditor } from '../ports'
import { DragAndDrop } from './dragging'
import { EmptyContainers } from './emptyContainers'
import { fingersAsMouse } from './fingers'
import { Highlight } from './highlight'
import { keyHandler } from './keys'
import { listen } from './listening'
import type { Handlers } from './listening'
import type { EditorMessage, EditProxy } from './messages'
import { elementOf, isElement, isSelected, namedNode, NodeNames } from './nodes'
import type { OptionPanel } from './options/panel'
import type { ServiceDialog } from './options/serviceChart'
import { openOptions } from './options/widgetEditors'
import { PlanMode } from './plan/planMode'
import { Pointer } from './pointer'
import { Samples } from './samples'
import sheet from './editor.scss?inline'

type Mode = 'edit' | 'plan'

export class Editor implements ViewEditor, ClientObject {
  readonly id = 'editm'
  readonly commands: ReadonlySet<string> = new Set(['openWidgetEditor'])
  readonly highlight: Highlight
  readonly pointer: Pointer
  readonly plan: PlanMode
  readonly samples: Samples
  proxy: EditProxy | undefined
  /** Where people have set the options of a widget last. */
  options: OptionPanel | ServiceDialog | undefined
  /** People may look and select, but change nothing. */
  readOnly = false
  private mode: Mode | undefined
  private readonly dragging: DragAndDrop
  private readonly names: NodeNames
  private readonly empty: EmptyContainers
  private listening: AbortController | undefined

  constructor(readonly client: Client) {
    this.highlight = new Highlight(client)
    this.names = new NodeNames(client)
    this.empty = new EmptyContainers(client, (element) => this.highlight.show(element))
    this.dragging = new DragAndDrop(this)
    this.pointer = new Pointer(this)
    this.plan = new PlanMode(this)
    this.samples = new Samples(client)
    client.eleMap.set(this.id, this)
    const style = client.root.ownerDocument.createElement('style')
    style.textContent = sheet
    client.root.ownerDocument.head.append(style)
  }

  /** While the mode is off, the environment still hears where people press. */
  setEditMode(isOn: boolean, proxy: EditProxy, readOnly?: boolean): void {
    this.change(isOn ? 'edit' : undefined, proxy, readOnly)
  }

  setPlanMode(isOn: boolean, proxy: EditProxy, readOnly?: boolean): void {
    this.change(isOn ? 'plan' : undefined, proxy, readOnly)
  }

  isEditing(): boolean {
    return this.mode !== undefined
  }

  isPlanning(): boolean {
    return this.mode === 'plan'
  }

  send(...messages: EditorMessage[]): void {
    this.proxy?.appCmd(messages)
  }

  /** Opens the panel with the widget's options, or the editor that it has itself. False when there is neither. */
  openWidgetEditor(id: string): boolean {
    const element = this.client.eleMap.get(id)
    if (isElement(element) && openOptions(this, element)) return true
    const { showEditor } = (element ?? {}) as { showEditor?: () => void }
    showEditor?.call(element)
    return showEditor !== undefined
  }

  /** The computed style of an element, and its own. */
  getStyle(id: string): { cs: Partial<CSSStyleDeclaration>; st: Partial<CSSStyleDeclaration> } {
    const node = (this.client.eleMap.get(id) as Partial<Element> | undefined)?.domObj
    return node ? { cs: this.window.getComputedStyle(node), st: node.style } : { cs: {}, st: {} }
  }

  /** The window of the app. */
  get window(): Window & typeof globalThis {
    return this.page.defaultView!
  }

  get page(): Document {
    return this.client.root.ownerDocument
  }

  // --- What the renderer tells ---

  onOpenView(): void {
    if (this.isPlanning()) this.plan.addMainTarget()
    this.proxy?.onOpenView()
  }

  beforeUpdate(element: Element, props: PropertySet): void {
    this.empty.unmark(element)
    if (props.visible === true && !props.forhighlight) this.highlight.keepShown(element)
    if (typeof props.id !== 'string') return
    this.names.note(element.domObj, props.id)
    delete props.id
  }

  afterUpdate(element: Element, props: PropertySet): void {
    this.names.name(element)
    this.empty.check(element)
    this.samples.show(element, props.type)
    if (this.isPlanning()) this.plan.afterUpdate(element, props)
    if (isSelected(this.client, element.id)) this.highlight.showSoon(element)
  }

  onInsertChild(parent: Element): void {
    this.empty.unmark(parent)
    this.plan.onInsertChild(parent)
  }

  onClose(element: Element): void {
    this.plan.onClose(element)
  }

  // --- Switching ---

  /** The app gets back what the last mode has changed, and behaves as if nobody had edited. */
  private change(mode: Mode | undefined, proxy: EditProxy, readOnly = this.readOnly): void {
    this.listening?.abort()
    this.options?.leave()
    this.pointer.reset()
    this.highlight.end()
    this.plan.end()
    this.empty.end()
    this.samples.end()
    this.names.restore()
    this.proxy = proxy
    this.readOnly = readOnly
    this.mode = mode
    this.client.editor = mode && this
    this.page.body.classList.toggle('editing', mode !== undefined)
    this.listening = new AbortController()
    const { signal } = this.listening
    if (!mode) {
      this.watch(signal)
      return
    }
    // Whoever presses a key now doesn't mean the field in which he was.
    ;(this.page.activeElement as HTMLElement | null)?.blur()
    this.names.set()
    for (const element of this.client.eleMap.values())
      if (isElement(element)) this.samples.show(element, proxy.propertyOf(element.id, 'type'))
    if (mode === 'plan') this.plan.begin()
    else this.empty.begin()
    listen(this.client, mode === 'plan' ? this.plan.handlers : this.handlers, signal)
    fingersAsMouse(this.client, signal)
  }

  private get handlers(): Handlers {
    return {
      ...this.pointer.handlers,
      ...this.dragging.handlers,
      keydown: (event) => keyHandler(this, event),
    }
  }

  /** Only tells. The app gets all events as always. */
  private watch(signal: AbortSignal): void {
    const { root } = this.client
    for (const [name, c] of [
      ['mousedown', 'mouseDown'],
      ['mousemove', 'mouseMove'],
    ] as const)
      root.addEventListener(
        name,
        ({ target, offsetX, offsetY }) => this.send({ c, target, offsetX, offsetY, readOnly: true }),
        { capture: true, signal },
      )
  }

  /** The element at a node, if there is one. */
  elementAt(target: EventTarget | null): Element | undefined {
    return elementOf(this.client, namedNode(target))
  }
}
