// Drag and drop in edit mode, with the browser's own events: a drag may also begin in the environment's page, with a new
// element of its tool box or one from its list of elements.

import type { Element } from '../element/element'
import type { Editor } from './editor'
import type { Handlers } from './listening'
import { dragData, keysOf } from './messages'
import type { DropPosition, EditorMessage } from './messages'
import { elementOf, isContainer, isElement, namedNode, objectOf } from './nodes'
import type { EditedObject } from './nodes'

/**
 * Position 0 has no entry here, so a drop inside falls back to OVER.
 */
const SIDES = new Map<DropPosition, string>([
  [-2, 'drop-left'],
  [2, 'drop-right'],
  [-1, 'drop-top'],
  [1, 'drop-bottom'],
])
const OVER = 'drop-over'

/**
 * A drag passes through here in steps: dragstart notes the elements, each dragover works out the
 * position anew, and drop turns both into messages for the environment. Nothing is moved here.
 */
export class DragAndDrop {
  /** What is dragged, when the drag has begun in the app. */
  private dragged: readonly Element[] | undefined
  /**
   * Undefined means that there is nothing to drop on. 0 is a real position, inside the target, so
   * test against undefined and not for truth.
   */
  private position: DropPosition | undefined

  constructor(private readonly editor: Editor) {}

  readonly handlers: Handlers = {
    dragstart: (event) => this.onDragStart(event),
    dragenter: (event) => this.onDragOver(event),
    dragover: (event) => this.onDragOver(event),
    dragleave: (event) => this.onDragLeave(event),
    drop: (event) => this.onDrop(event),
    dragend: () => this.end(),
  }

  private onDragStart(event: DragEvent): void {
    const { client, readOnly, highlight } = this.editor
    const node = namedNode(event.target)
    const element = elementOf(client, node)
    if (!element || !node || readOnly) {
      // Cancelling dragstart stops the drag. FingerDrag.begin then returns false, and the finger
      // goes on as a mouse.
      event.preventDefault()
      return
    }
    const hasOwnPlace = this.isAbsolute(element)
    // The other selected elements come along only if they are positioned like the grabbed one,
    // because movesOf judges all of them by the first.
    const others = highlight.nodes().flatMap((selected) => {
      // Some widgets show their selection on an outer node without an id.
      const own = selected.id ? selected : selected.querySelector<HTMLElement>('[id]')
      const other = elementOf(client, own ?? undefined)
      return other && other !== element && this.isAbsolute(other) === hasOwnPlace ? [other] : []
    })
    this.dragged = [element, ...others]
    event.dataTransfer?.setData(dragData.elements, this.dragged.map(({ id }) => id).join(' '))
    event.dataTransfer?.setDragImage(node, 0, 0)
  }

  private onDragOver(event: DragEvent): void {
    const { client, proxy, readOnly } = this.editor
    const { dataTransfer: data } = event
    if (!data || !proxy || readOnly || data.types.includes('Files')) return
    const node = namedNode(event.target)
    const target = node && objectOf(client, node)
    if (!target) return
    // Without this the browser takes the node for no drop target and never fires drop.
    event.preventDefault()
    this.unmark(node)
    const [first] = this.dragged ?? []
    // Ids without a first element come from the environment's page. Such drags, and those of
    // absolute elements, aim at a container and not at a side, so the position is 0 and the proxy
    // isn't asked.
    if (data.types.includes(dragData.elements) && (!first || this.isAbsolute(first))) {
      this.position = 0
      this.containerOf(target).domObj.classList.add(OVER)
      return
    }
    const position = isElement(target) ? this.positionOf(event, node) : 0
    this.position = position
    node.classList.add(SIDES.get(position) ?? OVER)
    const { ctr, alt, sht } = keysOf(event)
    const operation = data.types.includes(dragData.tool) ? 1 : 2
    // With "none" the browser ends the drag with dragleave instead of drop.
    data.dropEffect = proxy.isObjectDraggable(
      operation,
      target.id,
      position,
      first?.id ?? null,
      ctr,
      alt,
      sht,
    )
  }

  /**
   * The browser sends this for the old node after dragenter for the new one. The position and mark
   * are gone until the next dragover sets them again.
   */
  private onDragLeave({ target }: DragEvent): void {
    this.unmark(namedNode(target))
    this.position = undefined
  }

  private onDrop(event: DragEvent): void {
    const { editor, dragged, position } = this
    const { dataTransfer: data } = event
    if (!data || position === undefined || editor.readOnly) return
    event.preventDefault()
    const node = namedNode(event.target)
    const target = node && objectOf(editor.client, node)
    if (target) {
      // A kind that the drag doesn't carry reads as an empty string, which picks the branch below.
      const [ids, toolid] = [data.getData(dragData.elements), data.getData(dragData.tool)]
      // The fields written after the spread replace these, so their order matters: a tool keeps
      // dropid and op but gets its own c.
      const place = { dropid: target.id, op: position, c: 'ondrop', ...keysOf(event) }
      if (ids && dragged) editor.send(...this.movesOf(dragged, target, event))
      else if (ids) editor.send({ dragid: ids, ...place, dropid: this.containerOf(target).id })
      else if (toolid) editor.send({ toolid, ...place, c: 'ontooldrop' })
    }
    this.unmark(node)
    // A drag from the environment's page has its dragend there, so the state is cleared here too.
    // It must come after movesOf, which still reads the position.
    this.end()
  }

  /** The drag has ended, with a drop or without one. */
  private end(): void {
    this.dragged = undefined
    this.position = undefined
    this.editor.pointer.reset()
  }

  private movesOf(dragged: readonly Element[], target: EditedObject, event: DragEvent): EditorMessage[] {
    const keys = keysOf(event)
    const holder = this.containerOf(target)
    const op = this.position
    // The list is never empty, as onDragStart puts the grabbed element first.
    const isFree = ('layout' in holder && holder.layout === 'absolute') || this.isAbsolute(dragged[0]!)
    if (!isFree) return dragged.map(({ id }) => ({ dragid: id, dropid: target.id, op, c: 'ondrop', ...keys }))
    // The place counts from the holder's edge: with the pointer at 250 and the holder's left at
    // 100, l is "150px". A drop into the holder is sent before the resize that uses this place.
    const { left, top } = holder.domObj.getBoundingClientRect()
    const [l, t] = [`${event.clientX - left}px`, `${event.clientY - top}px`]
    return dragged.flatMap((element) => [
      ...(this.containerOf(element) === holder
        ? []
        : [{ dragid: element.id, dropid: holder.id, op, c: 'ondrop', ...keys }]),
      { rsid: element.id, l, t, c: 'resize', ...keys },
    ])
  }

  /** The object itself, or the nearest one around it that can hold others. */
  private containerOf(object: EditedObject): EditedObject {
    // Climbing ends at the latest at an object that is no element, which is returned as it is.
    let at: EditedObject = object
    while (isElement(at) && !isContainer(this.editor.client, at)) at = at.parent
    return at
  }

  private isAbsolute({ domObj }: Element): boolean {
    return this.editor.window.getComputedStyle(domObj).position === 'absolute'
  }

  /** The sides win over top and bottom in the corners. */
  private positionOf({ clientX, clientY }: MouseEvent, node: HTMLElement): DropPosition {
    const { left, top, width, height } = node.getBoundingClientRect()
    const [x, y] = [clientX - left, clientY - top]
    // An edge zone is a third of the node, but at most 10 pixels. In a node of 200 by 40, the
    // point (5, 3) gives -2, (100, 35) gives 1 and (100, 20) gives 0.
    const [column, row] = [Math.min(width / 3, 10), Math.min(height / 3, 10)]
    if (x < column) return -2
    if (x > width - column) return 2
    if (y < row) return -1
    return y > height - row ? 1 : 0
  }

  /**
   * The side marks sit on the node itself, but OVER may sit on a container around it, so that one
   * is looked for in the whole page.
   */
  private unmark(node: HTMLElement | undefined): void {
    node?.classList.remove(...SIDES.values())
    for (const over of this.editor.page.querySelectorAll(`.${OVER}`)) over.classList.remove(OVER)
  }
}
