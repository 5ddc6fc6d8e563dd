// Selects all elements in a rectangle that somebody draws.

import type { Element } from '../element/element'
import type { Editor } from './editor'
import { zoomOf } from './geometry'
import { SELECTED } from './highlight'
import { keysOf } from './messages'
import type { EditorMessage } from './messages'
import { isElement } from './nodes'

interface Candidate {
  readonly element: Element
  /** Its place in the window when the drawing has begun. */
  readonly box: DOMRect
  readonly wasSelected: boolean
}

/**
 * While drawing, only the highlight changes and nothing is sent. end() then reads the highlighted
 * nodes and turns them into messages, so the highlight is the result that stretch() builds up.
 */
export class Rectangle {
  private readonly x: number
  private readonly y: number
  private readonly button: number
  private readonly candidates: Candidate[] = []
  private node: HTMLElement | undefined

  constructor(
    private readonly editor: Editor,
    event: MouseEvent,
  ) {
    const { client, highlight } = editor
    this.x = event.clientX
    this.y = event.clientY
    this.button = event.button
    for (const element of client.eleMap.values()) {
      // What isn't seen can't be meant.
      if (!isElement(element) || !element.domObj?.checkVisibility()) continue
      // Measured once for the whole drawing, so stretch() only compares numbers and needn't
      // measure each element at every movement.
      const box = element.domObj.getBoundingClientRect()
      if (box.width > 0 && box.height > 0)
        this.candidates.push({ element, box, wasSelected: highlight.isShown(element) })
    }
    // Must follow the loop above, which notes what was highlighted before. Without ctr the drawing
    // starts from an empty selection.
    if (!keysOf(event).ctr) for (const node of highlight.nodes()) node.classList.remove(SELECTED)
  }

  stretch(event: MouseEvent): void {
    const { client, highlight } = this.editor
    const { body } = client.root.ownerDocument
    const zoom = zoomOf(client)
    // Sorting lets people draw in any direction. With a press at 300, the pointer at 100 and a
    // zoom of 2, left is 50 and right is 150.
    const [left, right] = [this.x, event.clientX].sort((a, b) => a - b).map((at) => at / zoom) as [
      number,
      number,
    ]
    const [top, bottom] = [this.y, event.clientY].sort((a, b) => a - b).map((at) => at / zoom) as [
      number,
      number,
    ]
    // The box appears with the first movement, so a press that never moves draws nothing.
    this.node ??= this.draw(body)
    Object.assign(this.node.style, {
      left: `${left + body.scrollLeft}px`,
      top: `${top + body.scrollTop}px`,
      width: `${right - left}px`,
      height: `${bottom - top}px`,
    })
    for (const { element, box, wasSelected } of this.candidates) {
      // An element must lie wholly inside; touching the border still counts.
      const isInside = box.left >= left && box.right <= right && box.top >= top && box.bottom <= bottom
      // The key is read at each movement, so pressing or releasing it while drawing brings the
      // earlier selection back or drops it.
      const isMeant = isInside || (wasSelected && keysOf(event).ctr)
      if (isMeant === highlight.isShown(element)) continue
      if (isMeant) highlight.show(element)
      else highlight.hide(element)
    }
  }

  /** Gives the selection: the first one replaces what was selected before, the others are added. */
  end(event?: MouseEvent): EditorMessage[] {
    this.remove()
    const { alt, sht } = event ? keysOf(event) : {}
    const { button } = this
    // Three nodes give ctr false, true, true. With nothing highlighted the list is empty.
    return this.editor.highlight
      .nodes()
      .map(({ id }, position) => ({ id, c: 'mouseDown', alt, ctr: position > 0, sht, button }))
  }

  remove(): void {
    this.node?.remove()
  }

  private draw(body: HTMLElement): HTMLElement {
    const node = body.ownerDocument.createElement('div')
    node.className = 'rectSelection'
    body.append(node)
    return node
  }
}
