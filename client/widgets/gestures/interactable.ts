// Lets the user drag, resize and drop other elements. It only moves their nodes: what that means is the app's business.

import interact from 'interactjs'
import type { DragEvent, DropEvent, Interactable as Target, ResizeEvent } from '@interactjs/types'
import { nextTurn } from '../../../common/turns'
import { isRecord } from '../../../common/values'
import { gestureWidgets } from '../../../common/widgets/gestures'
import type { PropertiesOf } from '../../../common/widgetTable'
import { declareCommands, declareProperties, Element, isShown } from '../../widget'
import type { PropertyTable } from '../../widget'
import { Container, containerCommands } from '../base/container'
import { takenProperties } from '../kit/takenProperties'
import { offsetOf, place, shift } from './offsets'

type Settings = PropertiesOf<typeof gestureWidgets.Interactable>
type Modifier = Extract<
  Exclude<Parameters<Target['draggable']>[0], boolean | undefined>['modifiers'],
  unknown[]
>[number]
/**
 * These are also parts of the class names that find gives to elements.
 */
type Kind = 'draggable' | 'resizable' | 'droppable'

/**
 * The order matters: the app is told an edge as its place in this list, counted from 1, so top is
 * 1 and right is 4.
 */
const EDGES = ['top', 'left', 'bottom', 'right'] as const
/**
 * The library's name and the app's name for each event. makeDropZones puts 'on' before the first
 * to get the name of the option.
 */
const DROP_EVENTS = [
  ['dragenter', 'onDragEnter'],
  ['dragleave', 'onDragLeave'],
  ['dropactivate', 'onDropActivate'],
  ['dropdeactivate', 'onDropDeactivate'],
  ['dropmove', 'onDropMove'],
  ['drop', 'onDrop'],
] as const
/** A dragged element is drawn to a place that is so near, in pixels. */
const NEAR = 100
/** Where elements move only along one axis, the page scrolls along the other. */
const SCROLLING = { x: 'pan-y', y: 'pan-x' } as const

const commands = declareCommands<Interactable>(
  ['moveElement', 'undoMovement', 'swapElements'],
  containerCommands,
)
const properties = declareProperties<Interactable>(
  takenProperties(gestureWidgets.Interactable, (box: Interactable, name, value) => box.take(name, value)),
)

/** The library has one set-up for all widgets that name the same elements. */
const sharers = new WeakMap<Target, Set<Interactable>>()

/**
 * Collects its properties in settings and, a turn later, builds the library's targets from all of
 * them together. Each target is a set of elements that can be dragged, resized or dropped on. The
 * library's events come back to the handlers below, which move the nodes and tell the app. Any
 * change of a property starts again from the beginning: listen releases the old targets before it
 * makes new ones.
 */
export class Interactable extends Container {
  private readonly settings: Settings = {}
  /**
   * The targets that this widget has set up and not yet released. Each is also entered in sharers.
   */
  private readonly targets = new Set<Target>()
  /** The places where elements can be dropped. */
  private zones: Target | undefined
  /**
   * True while a call of listen is due, so that several properties in one turn cause a single
   * set-up.
   */
  private isWaiting = false
  /** Where the last drag began, on the screen. */
  private start = { left: 0, top: 0 }
  /**
   * From 1 to 4 by the order of EDGES, or -1 while no edge has moved.
   */
  private lastEdge = -1
  /** The last movement of a drag that goes on. */
  private drag: DragEvent | undefined
  /**
   * The copy that the last drag left behind. It stays in the page after the drag.
   */
  private copy: HTMLElement | undefined
  /**
   * Aborted on closing. That takes away the key listener, and also tells a waiting turn that the
   * widget has gone.
   */
  private readonly leaving = new AbortController()
  /** Otherwise the browser scrolls the page under a finger, and takes the element from it. */
  private readonly fingers = new CSSStyleSheet()

  override get commands(): ReadonlySet<string> {
    return commands
  }

  override get properties(): PropertyTable {
    return properties
  }

  protected override get ownEvents(): readonly string[] {
    return Object.keys(gestureWidgets.Interactable.events)
  }

  protected override createNode(): HTMLElement {
    const { signal } = this.leaving
    // Heard on the way down from the root, so an element inside that stops the event can't hide
    // Escape from a drag.
    this.client.root.addEventListener('keydown', (event) => this.onKey(event), { capture: true, signal })
    document.adoptedStyleSheets.push(this.fingers)
    return document.createElement('div')
  }

  /** The elements around this one come after it, so they are looked for in the next turn. */
  take(name: string, value: unknown): void {
    // Null is stored as undefined, so a property that is taken back counts as not given.
    Object.assign(this.settings, { [name]: value ?? undefined })
    if (this.isWaiting) return
    this.isWaiting = true
    nextTurn(() => {
      this.isWaiting = false
      // The widget may be closed before the turn comes. Targets made then would never be released.
      if (!this.leaving.signal.aborted) this.listen()
    })
  }

  override close(firstLevel?: boolean, triggerAnimation?: boolean): void {
    // Aborting comes before the rest, so that a set-up still waiting finds the widget closed.
    this.leaving.abort()
    this.release()
    // Each widget has a sheet of its own, so only this one goes.
    document.adoptedStyleSheets = document.adoptedStyleSheets.filter((sheet) => sheet !== this.fingers)
    super.close(firstLevel, triggerAnimation)
  }

  /**
   * Adds to the present offset and doesn't replace it. An id that isn't in the page does nothing.
   */
  moveElement(id: string, dx: number, dy: number): void {
    const node = document.getElementById(id)
    if (node) shift(node, dx, dy)
  }

  undoMovement(id: string): void {
    const node = document.getElementById(id)
    // Undefined stands for no offset.
    if (node) place(node, undefined)
  }

  /**
   * Moves only the element that was dropped on, to where the dragged one began. If the drag began
   * at 20, 50 and this element lies at 300, 50, it is shifted by -280.
   */
  swapElements(_draggedId: string, dropId: string): void {
    const node = document.getElementById(dropId)
    if (!node) return
    const { left, top } = node.getBoundingClientRect()
    shift(node, this.start.left - left, this.start.top - top)
    // The corner that has just been left, 300, 50 in the example, is the free place for the next
    // swap in the same drag.
    this.start = { left, top }
  }

  // --- The elements ---

  private listen(): void {
    // The old targets go first, since the new settings may name other elements or none.
    this.release()
    const { dragAcceptedElements, dragAxis, dropAcceptedElements, resizeAcceptedElements } = this.settings
    // The rules are written anew by each call of hold.
    this.fingers.replaceSync('')
    this.zones = dropAcceptedElements
      ? this.makeDropZones(this.find('droppable', dropAcceptedElements))
      : undefined
    // No rule for fingers here: places stay where they are, so the page may scroll over them.
    if (this.zones) this.hold(this.zones)
    if (dragAcceptedElements)
      this.hold(
        this.makeDraggable(this.find('draggable', dragAcceptedElements)),
        dragAxis ? SCROLLING[dragAxis] : 'none',
      )
    // Set up after dragging, so that its rule comes later in the sheet. Where the same elements
    // can also be dragged along x, 'none' wins over 'pan-y', and an edge can be pulled in both
    // directions.
    if (resizeAcceptedElements)
      this.hold(this.makeResizable(this.find('resizable', resizeAcceptedElements)), 'none')
  }

  /** `scrolling`: what a finger on these elements may still scroll, if they move. */
  private hold(target: Target, scrolling?: string): void {
    this.targets.add(target)
    // The library gives back the same target for the same selector, so the set may already hold
    // other widgets.
    sharers.set(target, (sharers.get(target) ?? new Set()).add(this))
    if (!scrolling) return
    // The only target without a selector is the parent.
    const nodes = typeof target.target === 'string' ? target.target : `:has(> #${CSS.escape(this.id)})`
    // For 'food' this is a rule for '.food'. The parent is described by its child instead, so it
    // needs neither a class nor an id.
    this.fingers.insertRule(`${nodes} { touch-action: ${scrolling} }`, this.fingers.cssRules.length)
  }

  /** The other widgets that name the same elements, such as those of the page below, begin anew. */
  private release(): void {
    // Gathered first and started only after the loop. If another widget began at once, it could
    // set up a target that this loop has yet to unset.
    const others = new Set<Interactable>()
    for (const target of this.targets) {
      // This ends the target for all widgets that share it, not just for this one.
      target.unset()
      for (const one of sharers.get(target) ?? []) {
        // Each sharer loses the target before any begins anew, so its own release doesn't come
        // back to it.
        one.targets.delete(target)
        if (one !== this) others.add(one)
      }
    }
    // The closing widget isn't among them. One that only changes its properties goes on with its
    // own set-up after this.
    for (const one of others) one.listen()
  }

  /**
   * Turns a word of the app into a target: 'parent', 'siblings', 'children' or 'view' mean
   * elements around this one, and anything else is the name of a class.
   */
  private find(kind: Kind, which: string): Target {
    const { domObj, view } = this
    const around = domObj.parentElement
    // Without a parent the widget's own node is taken, so there is always a target.
    if (which === 'parent') return interact(around ?? domObj)
    // Functions, so that only the group that is named is gathered.
    const named: Record<string, () => Iterable<globalThis.Element>> = {
      siblings: () => [...(around?.children ?? [])].filter((node) => node !== domObj),
      children: () => domObj.children,
      view: () => view.elements.flatMap((node) => (node instanceof Element ? [node.getRootObject()] : [])),
    }
    // Only own names count, or a class called 'constructor' would be found on the prototype. Both
    // 'food' and '.food' become '.food'.
    if (!Object.hasOwn(named, which)) return interact(`.${which.replace(/^\./, '')}`)
    const word = `interact-${kind}-element`
    // Elements are marked when this runs. One that is added later is found only after the next
    // set-up.
    for (const node of named[which]!()) node.classList.add(word)
    // The mark is the same for all widgets, so two that mean different siblings would share one
    // target. The context keeps each to its own parent.
    return interact(
      `.${word}`,
      which === 'siblings' && kind !== 'droppable' && around ? { context: around } : {},
    )
  }

  private makeDraggable(target: Target): Target {
    const { dragAutoScroll, dragAxis, dragIgnoreFrom, dragInertia } = this.settings
    // The library returns the target itself, which hold then enters. Properties that aren't given
    // are left out, not passed as undefined.
    return target.draggable({
      ...(dragAxis && { lockAxis: dragAxis }),
      ...(dragIgnoreFrom && { ignoreFrom: `.${dragIgnoreFrom.replace(/^\./, '')}` }),
      inertia: dragInertia === true,
      autoScroll: scrolling(dragAutoScroll),
      modifiers: this.dragLimits(),
      listeners: {
        start: (event: DragEvent) => this.onDragStart(event),
        move: (event: DragEvent) => this.onDragMove(event),
        end: (event: DragEvent) => this.onDragEnd(event),
      },
    })
  }

  private makeResizable(target: Target): Target {
    const { resizeAutoScroll, resizeEdges, resizeInertia, resizeInvert } = this.settings
    // If no edges are named, all four can be pulled.
    return target.resizable({
      edges: resizeEdges ?? Object.fromEntries(EDGES.map((edge) => [edge, true])),
      inertia: resizeInertia === true,
      autoScroll: scrolling(resizeAutoScroll),
      invert: resizeInvert ?? 'none',
      modifiers: this.resizeLimits(),
      listeners: {
        start: (event: ResizeEvent) =>
          this.tell('onResizeStart', {
            resizedElementId: nodeOf(event).id,
            rect: event.rect,
            ...beginOf(event),
          }),
        move: (event: ResizeEvent) => this.onResizeMove(event),
        // The edge comes from the last movement that changed one, since the end itself may change
        // nothing. It is then reset, so a later resize without movement tells -1.
        end: (event: ResizeEvent) => {
          this.tell('onResizeEnd', {
            resizedElementId: nodeOf(event).id,
            edge: this.lastEdge,
            ...movementOf(event),
          })
          this.lastEdge = -1
        },
      },
    })
  }

  private makeDropZones(target: Target): Target {
    // For 'dragenter' this gives the option 'ondragenter'. The event's target is the place, and
    // relatedTarget is the dragged element. Only a drop tells the last movement.
    const hear = ([name, event]: (typeof DROP_EVENTS)[number]): [string, (dropped: DropEvent) => void] => [
      `on${name}`,
      ({ target: zone, relatedTarget, dragEvent }) =>
        this.tell(event, {
          dropzoneId: zone.id,
          draggedElementId: relatedTarget.id,
          ...(event === 'onDrop' && { dx: dragEvent.dx, dy: dragEvent.dy }),
        }),
    ]
    return target.dropzone({
      overlap: this.settings.dropOverlap ?? 'pointer',
      ...Object.fromEntries(DROP_EVENTS.map(hear)),
    })
  }

  /**
   * The order counts, as the library applies one after the other: first the element is drawn to a
   * point, then it is kept inside its area. The other way round, a point outside could pull it out
   * again. The relative point 0, 0 is its upper left corner.
   */
  private dragLimits(): Modifier[] {
    const { dragRestriction, dragSnapGrid, dragSnapTargets, dragType } = this.settings
    // A function, so the library asks again at each movement and gets the place that is nearest
    // then.
    const zones = dragType === 'drag' ? [() => this.nearestZone()] : []
    const targets = [...(dragSnapTargets ?? []), ...gridOf(dragSnapGrid), ...zones]
    return [
      ...(targets.length > 0
        ? [interact.modifiers.snap({ targets: targets as [], relativePoints: [{ x: 0, y: 0 }] })]
        : []),
      ...(dragRestriction
        ? [
            interact.modifiers.restrictRect({
              restriction: areaOf(dragRestriction) as string,
              endOnly: false,
            }),
          ]
        : []),
    ]
  }

  /**
   * Sizes are snapped first, then held within the area, and the proportions come last. With a grid
   * of 50, a width of 142 becomes 150.
   */
  private resizeLimits(): Modifier[] {
    const { resizePreserveAspectRatio, resizeRestriction, resizeSnapGrid, resizeSnapTargets } = this.settings
    const targets = [...(resizeSnapTargets ?? []), ...gridOf(resizeSnapGrid)]
    return [
      ...(targets.length > 0 ? [interact.modifiers.snapSize({ targets: targets as [] })] : []),
      ...(resizeRestriction
        ? [interact.modifiers.restrictEdges({ outer: areaOf(resizeRestriction) as string })]
        : []),
      ...(resizePreserveAspectRatio ? [interact.modifiers.aspectRatio({ ratio: 'preserve' })] : []),
    ]
  }

  /** The upper left corner of the place that is nearest to the dragged element. */
  private nearestZone(): { x: number; y: number; range: number } | undefined {
    // Outside a drag, or without places, there is nothing to be drawn to.
    if (!this.drag || !this.zones) return undefined
    const node = nodeOf(this.drag)
    const dragged = node.getBoundingClientRect()
    // A selector where elements are named by a class, or the node itself for the parent.
    const { target } = this.zones
    const zones = (
      typeof target === 'string' ? [...document.querySelectorAll(target)] : [target as HTMLElement]
    )
      // Those of a page below can't be seen.
      .filter((zone) => zone !== node && isShown(zone))
      .map((zone) => zone.getBoundingClientRect())
    // From corner to corner, because the corner is also what is snapped.
    const far = ({ left, top }: DOMRect): number => Math.hypot(left - dragged.left, top - dragged.top)
    // With no visible place the list is empty and nearest is undefined, so the element follows the
    // pointer freely.
    const [nearest] = zones.toSorted((a, b) => far(a) - far(b))
    // Rectangles count from the window, but the library snaps in coordinates of the page. With the
    // page scrolled down by 200, a place at 300, 50 on the screen is given as 300, 250.
    return nearest && { x: nearest.left + scrollX, y: nearest.top + scrollY, range: NEAR }
  }

  // --- What the user does ---

  private onDragStart(event: DragEvent): void {
    const node = nodeOf(event)
    const { left, top } = node.getBoundingClientRect()
    // Measured before anything moves; swapElements sends the other element here.
    this.start = { left, top }
    // Kept from here to onDragEnd. nearestZone and onKey take its presence to mean that a drag is
    // going on.
    this.drag = event
    // The copy is made before the first shift, so it marks the place where the element began.
    if (this.settings.dragType === 'copy') this.copy = leaveCopy(node)
    this.tell('onDragStart', { draggedElementId: node.id, ...beginOf(event) })
  }

  private onDragMove(event: DragEvent): void {
    this.drag = event
    // The movement since the last event, so the shifts add up to the whole way.
    shift(nodeOf(event), event.dx, event.dy)
    const { dragEnter, dragLeave } = event
    this.tell('onDragMove', {
      draggedElementId: nodeOf(event).id,
      ...(dragEnter && { elementEnterId: (dragEnter as HTMLElement).id }),
      ...(dragLeave && { elementLeaveId: (dragLeave as HTMLElement).id }),
      ...movementOf(event),
    })
  }

  private onDragEnd(event: DragEvent): void {
    // Forgotten first, so that a later Escape doesn't undo a finished drag.
    this.drag = undefined
    // Once the drag has ended, the copy can be used like any other element.
    if (this.copy) this.copy.inert = false
    // Letting go of the mouse also makes the browser send a click, which isn't meant as a tap
    // here.
    this.client.mainFrame.preventClick()
    this.tell('onDragEnd', { draggedElementId: nodeOf(event).id, ...movementOf(event) })
  }

  private onResizeMove(event: ResizeEvent): void {
    const { deltaRect, edges, rect } = event
    const target = nodeOf(event)
    Object.assign(target.style, { width: `${rect.width}px`, height: `${rect.height}px` })
    // Pulling the left edge by 10 pixels outwards widens the element by 10 and gives a left change
    // of -10. The shift keeps the right edge in its place. For the right edge the change on the
    // left is 0.
    shift(target, deltaRect?.left ?? 0, deltaRect?.top ?? 0)
    // The first edge that has moved, in the order of EDGES. A corner between top and left is told
    // as top, 1.
    const moved = EDGES.findIndex((edge) => deltaRect?.[edge])
    // A movement without any change keeps the edge of the one before.
    if (moved >= 0) this.lastEdge = moved + 1
    this.tell('onResizeMove', {
      resizedElementId: target.id,
      rect,
      deltaRect,
      edges,
      edge: this.lastEdge,
      ...movementOf(event),
    })
  }

  /** Escape puts the element back. */
  private onKey({ key }: KeyboardEvent): void {
    const { drag } = this
    // The listener hears all keys, so it does nothing unless a drag is going on.
    if (key !== 'Escape' || !drag) return
    // Stopped before the element is put back, or the next move of the pointer would shift it
    // again.
    drag.interaction.stop()
    place(nodeOf(drag), undefined)
    // The library doesn't tell of this end.
    this.onDragEnd(drag)
  }

  private tell(event: string, content: object): void {
    // Movements come many times a second, and are sent only if the app listens for them.
    if (this.asked.has(event)) this.sendEvent(event, content)
  }
}

/** The app's elements are never parts of a drawing. */
const nodeOf = ({ target }: DragEvent | ResizeEvent): HTMLElement => target as HTMLElement

function beginOf({ clientX0, clientY0, x0, y0 }: DragEvent | ResizeEvent): object {
  return { clientX0, clientY0, x0, y0 }
}

/**
 * Where the pointer is, how far it came since the last event, and where the gesture began.
 */
function movementOf(event: DragEvent | ResizeEvent): object {
  const { clientX, clientY, dx, dy } = event
  return { clientX, clientY, dx, dy, ...beginOf(event) }
}

/**
 * An empty list or a list of one, so that callers can spread it among other points.
 */
const gridOf = (grid: Settings['dragSnapGrid']): unknown[] => (grid ? [interact.snappers.grid(grid)] : [])

/** The id of an element stands for its node. */
const areaOf = (area: unknown): unknown =>
  typeof area === 'string' ? (document.getElementById(area) ?? area) : area

/**
 * A record passes with its container resolved to a node. Otherwise only true switches scrolling
 * on, and a missing value gives false.
 */
function scrolling(given: unknown): object | boolean {
  if (!isRecord(given)) return given === true
  return { ...given, ...(given.container !== undefined && { container: areaOf(given.container) }) }
}

/** Taps on the copy mustn't count for other elements, so it has no ids. */
function leaveCopy(node: HTMLElement): HTMLElement {
  const copy = node.cloneNode(true) as HTMLElement
  // The copy itself and everything inside it.
  for (const one of [copy, ...copy.querySelectorAll('[id]')]) one.removeAttribute('id')
  node.after(copy)
  // The copy begins with the element's style, but in the normal flow it lands elsewhere, for
  // instance 80 pixels below. The difference, here -80, is added to the element's own offset, so
  // that the copy covers the place exactly. Where position is absolute, the difference is 0.
  const [at, wanted] = [copy.getBoundingClientRect(), node.getBoundingClientRect()]
  const { x, y } = offsetOf(node)
  place(copy, { x: x + wanted.left - at.left, y: y + wanted.top - at.top })
  // It lies on top. The browser would drag its picture, and so end the drag of the element.
  copy.inert = true
  return copy
}
