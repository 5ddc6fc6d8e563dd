// Plan mode: people put a screen together out of widgets. They drag a widget beside another one or onto it, and its parts into
// its zones, and select one level after the other. The environment marks widgets, parts and zones by properties.

import type { PropertySet } from '../../element/description'
import type { Element } from '../../element/element'
import type { Editor } from '../editor'
import type { Handlers } from '../listening'
import { dragData, keysOf } from '../messages'
import type { EditorMessage } from '../messages'
import { elementIdOf, isContainer, isElement } from '../nodes'
import {
  addDropTargets,
  addDropZones,
  isRowOrColumn,
  isWrapper,
  removeDecorations,
  sideTargets,
  WIDGET,
  wrapperOf,
  ZONES,
} from './dropTargets'
import { selectWidget } from './selection'

/** Milliseconds after an update, when the element has its place. */
const DELAY = 15
const MAIN_TARGET = 'main_plan_drop_target'
const ACCEPTING = 'plan_accept_drop'
const ACTIVE = 'drop_target_active'
const DRAGGING = ['plan-drag', 'sub-plan-drag']

export interface AcceptedSides {
  readonly top?: boolean
  readonly left?: boolean
  readonly right?: boolean
  readonly bottom?: boolean
  readonly self?: boolean
}

export interface MainDrag {
  /** The whole screen accepts the widget. */
  readonly showMainDropTarget?: boolean
  /** Elements that accept it, by their ids. */
  readonly dropTarget?: readonly (AcceptedSides & { readonly id: string })[]
}

export class PlanMode {
  /** The id of the node of the widget whose part is dragged. */
  private context: string | undefined

  constructor(private readonly editor: Editor) {}

  readonly handlers: Handlers = {
    dragstart: (event) => this.onDragStart(event),
    dragenter: (event) => this.accept(event),
    dragover: (event) => this.onDragOver(event),
    dragleave: ({ target }) => (target as HTMLElement).classList.remove(ACTIVE),
    drop: (event) => this.onDrop(event),
    dragend: () => this.endPlanDrag(),
    click: (event) => this.onClick(event),
  }

  begin(): void {
    this.addMainTarget()
  }

  /** Gives the screens back as they were. */
  end(): void {
    this.endPlanDrag()
    removeDecorations(this.editor.client)
    for (const node of this.all(`#${MAIN_TARGET}`)) node.remove()
  }

  /** Takes a widget for an open screen. */
  addMainTarget(): void {
    if (this.editor.page.getElementById(MAIN_TARGET)) return
    const target = this.editor.page.createElement('div')
    target.id = MAIN_TARGET
    target.textContent = '+'
    this.editor.client.root.append(target)
  }

  afterUpdate(element: Element, props: PropertySet): void {
    if (props.wlvl !== undefined && props.wlvl !== 1) element.domObj.draggable = true
    if (props.pldrp !== undefined) addDropZones(element)
    const isLaidOut = isContainer(this.editor.client, element) && isRowOrColumn(element)
    if (element.design?.widgetLevel === 1 || isLaidOut) this.addTargetsSoon(element)
  }

  /** An element that is new or has moved stands before the node of its sibling. That node may have targets around it. */
  onInsertChild({ elements = [] }: Element): void {
    if (!this.editor.isPlanning()) return
    for (const child of elements.filter(isElement)) {
      const node = child.getRootObject()
      const own = wrapperOf(node)
      const around = node.parentElement
      if (own === around) continue
      if (around && isWrapper(around)) around.before(node)
      if (!own) continue
      own.remove()
      this.addTargetsSoon(child)
    }
  }

  onClose({ domObj }: Element): void {
    wrapperOf(domObj)?.remove()
  }

  private addTargetsSoon(element: Element): void {
    setTimeout(() => this.editor.isPlanning() && addDropTargets(element), DELAY)
  }

  /** Shows what accepts the widget that is dragged. */
  startMainPlanDrag({ showMainDropTarget, dropTarget = [] }: MainDrag = {}): void {
    const { page, client } = this.editor
    client.root.classList.add('plan-drag')
    if (showMainDropTarget) page.getElementById(MAIN_TARGET)?.classList.add(ACCEPTING)
    for (const { id, ...sides } of dropTarget)
      for (const [side, node] of sideTargets(page, id)) if (sides[side]) node.classList.add(ACCEPTING)
  }

  startSubPlanDrag(): void {
    this.editor.client.root.classList.add('sub-plan-drag')
  }

  endPlanDrag(): void {
    this.editor.client.root.classList.remove(...DRAGGING)
    for (const name of [ACCEPTING, ACTIVE])
      for (const node of this.all(`.${name}`)) node.classList.remove(name)
    this.context = undefined
  }

  private onDragStart({ target, dataTransfer: data }: DragEvent): void {
    const source = target as HTMLElement
    if (!data || this.editor.readOnly) return
    if (source.classList.contains(WIDGET)) {
      data.setData(dragData.widget, source.id)
      // Some browsers end the drag when the page changes at once.
      setTimeout(() => this.startMainPlanDrag(), DELAY)
    } else if (source.hasAttribute('data-subwidget')) {
      data.setData(dragData.part, source.id)
      data.setData(dragData.isPresent, 'true')
      const around = source.parentElement?.closest<HTMLElement>(
        '[data-subwidget]:not([data-subwidget=""]), [data-widget]:not([data-widget=""])',
      )
      if (around?.getAttribute(ZONES) === 'zone_main') this.context = around.id
    }
  }

  private onDragOver(event: DragEvent): void {
    if (this.accept(event)) (event.target as HTMLElement).classList.add(ACTIVE)
  }

  private accept(event: DragEvent): boolean {
    const { dataTransfer: data } = event
    const target = event.target as HTMLElement
    if (!data || this.editor.readOnly || !target.id) return false
    const has = (type: string): boolean => data.types.includes(type)
    const isAccepted =
      (has(dragData.widget) && takesWidget(target)) ||
      (has(dragData.part) && (takesParts(target) || (has(dragData.isPresent) && this.isSibling(target))))
    if (!isAccepted) return false
    event.preventDefault()
    data.dropEffect = 'move'
    return true
  }

  private onDrop(event: DragEvent): void {
    const { dataTransfer: data } = event
    if (!data || this.editor.readOnly) return
    event.preventDefault()
    const message = this.messageFor(data, event.target as HTMLElement)
    if (message) this.editor.send({ ...message, ...keysOf(event), ev: event })
    this.endPlanDrag()
  }

  /** What the environment is told when this is dropped here. */
  private messageFor(data: DataTransfer, target: HTMLElement): EditorMessage | undefined {
    const widget = data.getData(dragData.widget)
    if (widget) return dropWidget(widget, target)
    const drag = data.getData(dragData.part)
    if (!drag) return undefined
    const free = freeZone(target)
    if (free) return { c: 'dropSecondaryWidget', drag, ...free }
    if (data.getData(dragData.isPresent) && this.isSibling(target))
      return { c: 'swapSecondaryWidget', drag, drop: target.id }
    const zone = target.getAttribute(ZONES)
    return zone === null ? undefined : { c: 'dropSecondaryWidget', drag, drop: elementIdOf(target), zone }
  }

  private onClick(event: MouseEvent): void {
    if (this.editor.readOnly) return
    const selected = selectWidget(this.editor.client, event.target as HTMLElement)
    if (selected === 'screen') this.editor.send({ c: 'selectScreen', ...keysOf(event) })
    else if (selected) this.editor.send({ c: 'selectWidget', id: selected.id, ...keysOf(event) })
  }

  /** Both are parts of the same widget. */
  private isSibling(target: HTMLElement): boolean {
    const { context } = this
    return Boolean(
      context && target.dataset.subwidget && target.parentElement?.closest(`#${CSS.escape(context)}`),
    )
  }

  private all(selector: string): NodeListOf<HTMLElement> {
    return this.editor.page.querySelectorAll(selector)
  }
}

function takesWidget({ id, classList }: HTMLElement): boolean {
  return (
    id === MAIN_TARGET ||
    id.startsWith('pl_d_') ||
    (classList.contains(WIDGET) && classList.contains(ACCEPTING))
  )
}

function takesParts(target: HTMLElement): boolean {
  return target.classList.contains('plan_drop_target_sub') || target.hasAttribute(ZONES)
}

/** A widget that is dropped onto itself stays where it is. */
function dropWidget(drag: string, target: HTMLElement): EditorMessage | undefined {
  const place = placeFor(target)
  const isItself = place?.drop === elementIdOf({ id: drag })
  return place && !isItself ? { c: 'dropMainWidget', drag, ...place } : undefined
}

/** Where a widget comes: into the screen, beside another widget or onto it. */
function placeFor(target: HTMLElement): { drop: string; pos?: string } | undefined {
  if (target.id === MAIN_TARGET) return { drop: 'view' }
  const [, pos, beside] = /^pl_d_(.)_(.*)$/.exec(target.id) ?? []
  if (pos && beside) return { drop: beside, pos }
  return target.classList.contains(WIDGET) ? { drop: elementIdOf(target), pos: 'c' } : undefined
}

/** The zone whose place this node keeps. */
function freeZone({ id }: HTMLElement): { drop: string; zone: string } | undefined {
  const [, zone, drop] = /^sdr_(.*?)___(.*)$/.exec(id) ?? []
  return zone !== undefined && drop ? { drop, zone } : undefined
}
