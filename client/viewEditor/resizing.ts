// Changes the size of an element while somebody pulls one of its edges. As always, the environment does it.

import type { Element } from '../element/element'
import type { Editor } from './editor'
import { zoomOf } from './geometry'
import { keysOf } from './messages'

/** Which edges follow the pointer: 1 is the right or lower one, -1 the left or upper one. */
export interface Edges {
  readonly x: -1 | 0 | 1
  readonly y: -1 | 0 | 1
}

/** Pixels. Nobody could pull a smaller one again. */
const SMALLEST = 8

export function cursorOf({ x, y }: Edges): string {
  if (x === 0) return 'ns-resize'
  if (y === 0) return 'ew-resize'
  return x === y ? 'nwse-resize' : 'nesw-resize'
}

export class Resizing {
  private readonly before: Readonly<Record<'left' | 'top' | 'width' | 'height', number>>

  constructor(
    private readonly editor: Editor,
    private readonly element: Element,
    private readonly edges: Edges,
    private readonly start: MouseEvent,
  ) {
    const { offsetLeft: left, offsetTop: top } = element.domObj
    const { width, height } = editor.window.getComputedStyle(element.domObj)
    this.before = { left, top, width: parseFloat(width), height: parseFloat(height) }
  }

  move(event: MouseEvent): void {
    const { editor, element, edges, start, before } = this
    const zoom = zoomOf(editor.client)
    const sizes = {
      ...along(edges.x, (event.clientX - start.clientX) / zoom, before.width, before.left, ['w', 'l']),
      ...along(edges.y, (event.clientY - start.clientY) / zoom, before.height, before.top, ['h', 't']),
    }
    editor.send({ rsid: element.id, ...sizes, c: 'resize', ...keysOf(event) })
  }
}

/** The new size, and the place where the edge at the beginning moves. */
function along(
  edge: -1 | 0 | 1,
  way: number,
  size: number,
  place: number,
  [sizeName, placeName]: readonly [string, string],
): Record<string, string> {
  if (edge === 0) return {}
  const wanted = Math.round(Math.max(SMALLEST, size + edge * way))
  const changed = { [sizeName]: `${wanted}px` }
  return edge === 1 ? changed : { ...changed, [placeName]: `${Math.round(place + size - wanted)}px` }
}
