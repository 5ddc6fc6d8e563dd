// What presses, clicks and movements mean in edit mode.

import type { Editor } from './editor'
import type { Handlers } from './listening'
import { keysOf } from './messages'
import { elementIdOf, isAppArea, isContainer, isEditedNode, isSelected, namedNode } from './nodes'
import { MoveZones } from './moveZones'
import { Rectangle } from './rectangle'
import { Resizing } from './resizing'

/** A release that is less than so many pixels from its press is a click. */
const CLICK_RANGE = 2
const PRIMARY = 0
const OVER = 'overHilight'

interface Press {
  readonly button: number
  readonly x: number
  readonly y: number
  /** The environment had already selected the element. */
  readonly wasSelected: boolean
}

/**
 * A press leads to at most one of two things that follow the pointer: a Resizing or a Rectangle.
 * onMouseDown chooses, onMouseMove feeds the chosen one, and onMouseUp or reset() drops it. With
 * neither, the press is a plain one or the start of a browser drag.
 */
export class Pointer {
  press: Press | undefined
  private readonly zones: MoveZones
  private rectangle: Rectangle | undefined
  private resizing: Resizing | undefined

  constructor(private readonly editor: Editor) {
    this.zones = new MoveZones(editor.client)
  }

  readonly handlers: Handlers = {
    mousedown: (event) => this.isInApp(event) && this.onMouseDown(event),
    mousemove: (event) => this.isInApp(event) && this.onMouseMove(event),
    mouseover: (event) => namedNode(event.target)?.classList.add(OVER),
    mouseout: (event) => this.onMouseOut(event),
    // Not limited to the app, unlike the press, so that a press ends wherever the button is
    // released.
    mouseup: (event) => this.onMouseUp(event),
    click: (event) => this.editor.send({ c: 'onclick', ...keysOf(event) }),
    dblclick: (event) => this.isInApp(event) && this.onDoubleClick(event),
    contextmenu: (event) => this.onContextMenu(event),
  }

  /** Nothing of an earlier press holds any more. */
  reset(): void {
    this.press = undefined
    this.resizing = undefined
    this.zones.leave()
    // Takes the drawn box away without sending a selection. Only onMouseUp calls end() on a
    // rectangle.
    this.rectangle?.remove()
    this.rectangle = undefined
    for (const node of this.editor.client.root.querySelectorAll(`.${OVER}`)) node.classList.remove(OVER)
  }

  /** Without an event the button has been released outside of the app. */
  onMouseUp(event?: MouseEvent): void {
    const { editor, press, rectangle } = this
    // Has to come before the press is cleared, because select() needs to know whether the element
    // was selected when the press began.
    if (event && press && isClick(press, event)) this.select(event, press)
    this.press = undefined
    this.resizing = undefined
    this.rectangle = undefined
    // This also happens without an event, so a rectangle that is released outside still gives its
    // selection. Only the 'mouseUp' message needs an event.
    if (rectangle) editor.send(...rectangle.end(event))
    if (event) editor.send({ c: 'mouseUp', ...keysOf(event), btn: event.button })
  }

  private onMouseDown(event: MouseEvent): void {
    const { editor } = this
    const { button, clientX: x, clientY: y, target, offsetX, offsetY } = event
    const node = namedNode(target)
    const element = editor.elementAt(target)
    // Read before this press sends anything, because the message below may change the selection.
    const wasSelected = element !== undefined && isSelected(editor.client, element.id)
    this.press = { button, x, y, wasSelected }
    const { edges } = this.zones
    // The edges come from the last movement without a pressed button. Pulling an edge returns
    // early, so it sends no 'mouseDown' here and starts no rectangle.
    if (element && edges && button === PRIMARY && !editor.readOnly) {
      event.preventDefault()
      this.resizing = new Resizing(editor, element, edges, event)
      return
    }
    // A draggable node keeps the browser's default action, since preventing it would also prevent
    // the drag.
    const begins = element && node?.draggable
    // Then the press drags the whole selection.
    const drags = begins && wasSelected
    // Otherwise the browser would select text, or put the cursor into a field.
    if (!begins) event.preventDefault()
    const isPlainContainer =
      element && isContainer(editor.client, element) && ['', 'move'].includes(node!.style.cursor)
    // Two cases stay silent here. A press on a selected draggable element must leave the selection
    // whole for the drag, and a plain container waits for select() at the release, because a
    // rectangle may grow out of the press.
    if (element && !drags && !isPlainContainer)
      editor.send({ id: element.id, c: 'mouseDown', ...keysOf(event), button, target, offsetX, offsetY })
    // This includes presses on elements that can't be dragged, not just on empty ground.
    if (!begins && button === PRIMARY && !editor.readOnly) this.rectangle = new Rectangle(editor, event)
  }

  /** A container is selected here, since its press may have begun a rectangle. */
  private select(event: MouseEvent, { button, wasSelected }: Press): void {
    const { editor } = this
    const { alt, sht } = keysOf(event)
    const node = namedNode(event.target)
    // Outside any named node everything is deselected, while the app area itself selects the view.
    // Both carry an empty id, and ctr is false whatever key is held.
    if (!node || isAppArea(node))
      editor.send({ id: '', c: node ? 'viewSelect' : 'deselect', alt, ctr: false, sht })
    else {
      const element = editor.elementAt(node)
      // An element that was selected at the press gets no message, so a click on it doesn't change
      // the selection here.
      if (element && !wasSelected) editor.send({ id: element.id, c: 'mouseDown', ...keysOf(event), button })
    }
  }

  private onMouseMove(event: MouseEvent): void {
    const { pageX, target, offsetX, offsetY } = event
    this.editor.send({ c: 'mouseMove', ...keysOf(event), pageX, target, offsetX, offsetY })
    // The edges are decided only while no button is down. Otherwise they could change in the
    // middle of a press.
    if (this.resizing) this.resizing.move(event)
    else if (this.rectangle) this.rectangle.stretch(event)
    else if (!this.editor.readOnly && !this.press) this.zones.decide(event)
  }

  private onMouseOut({ target }: MouseEvent): void {
    namedNode(target)?.classList.remove(OVER)
    // While a drag begins, the pointer may leave the node.
    if (!this.press) this.zones.leave()
  }

  private onDoubleClick(event: MouseEvent): void {
    const { editor } = this
    let node = namedNode(event.target)
    // Climbs from one named node to the next until one can be edited. If none is found, the node
    // is undefined and nothing is sent.
    while (node && !isEditedNode(node)) node = namedNode(node.parentElement)
    const element = editor.elementAt(node ?? null)
    // When a widget editor opens, it takes the double click over and the environment isn't told.
    if (!element || editor.readOnly || editor.openWidgetEditor(element.id)) return
    editor.send({ id: element.id, c: 'doubleClick', ...keysOf(event), button: event.button })
  }

  private onContextMenu(event: MouseEvent): void {
    // The browser's own menu is suppressed even where no named node is hit and no message follows.
    event.preventDefault()
    const node = namedNode(event.target)
    const { clientX: x, clientY: y } = event
    if (node) this.editor.send({ id: elementIdOf(node), c: 'oncontext', ...keysOf(event), x, y })
  }

  private isInApp({ target }: Event): boolean {
    return this.editor.client.root.contains(target as Node | null)
  }
}

function isClick({ button, x, y }: Press, { clientX, clientY }: MouseEvent): boolean {
  // Both distances must be below the range: a press at 100, 100 released at 101, 99 is a click,
  // but released at 102, 100 it isn't.
  return button === PRIMARY && Math.abs(clientX - x) < CLICK_RANGE && Math.abs(clientY - y) < CLICK_RANGE
}
