// Decides which part of an element moves it. Its right and lower edges stay free, since there people change its size.

import type { Client } from '../client'
import { zoomOf } from './geometry'
import { elementOf, isAppArea, isContainer, namedNode } from './nodes'

export class MoveZones {
  /** The node under the pointer, with what it had before. */
  private node: { readonly node: HTMLElement; cursor: string; draggable: string | null } | undefined

  constructor(private readonly client: Client) {}

  decide({ target, offsetX, offsetY }: MouseEvent): void {
    const node = namedNode(target)
    if (!node || isAppArea(node)) return
    if (this.node?.node !== node) {
      this.leave()
      this.node = { node, cursor: node.style.cursor, draggable: node.getAttribute('draggable') }
    }
    const element = elementOf(this.client, node)
    const zoom = zoomOf(this.client)
    const moves =
      !(element && isContainer(this.client, element)) && isMoveZone(node, offsetX / zoom, offsetY / zoom)
    node.style.cursor = moves ? 'move' : ''
    node.draggable = moves
  }

  leave(): void {
    if (!this.node) return
    const { node, cursor, draggable } = this.node
    this.node = undefined
    node.style.cursor = cursor
    if (draggable === null) node.removeAttribute('draggable')
    else node.setAttribute('draggable', draggable)
  }
}

function isMoveZone(node: HTMLElement, x: number, y: number): boolean {
  const { display, position } = node.ownerDocument.defaultView!.getComputedStyle(node)
  if (display === 'inline') return true
  const [column, row] = [bandOf(x, node.offsetWidth), bandOf(y, node.offsetHeight)]
  if (column === 'middle' && row === 'middle') return true
  // The edges of an element with a place of its own are all for its size.
  if (position === 'absolute') return false
  return column === 'first' ? true : row === 'first'
}

/** A third of the element at each side, but at most 10 pixels. */
function bandOf(at: number, size: number): 'first' | 'middle' | 'last' {
  const band = Math.min(size / 3, 10)
  if (at <= band) return 'first'
  return at >= size - band ? 'last' : 'middle'
}
