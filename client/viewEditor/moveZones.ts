// Decides which part of an element moves it. By its right and lower edges people change its size, once it is selected.

import type { Client } from '../client'
import { zoomOf } from './geometry'
import { elementOf, isAppArea, isContainer, isSelected, namedNode } from './nodes'
import { cursorOf } from './resizing'
import type { Edges } from './resizing'

export class MoveZones {
  /** The node under the pointer, with what it had before. */
  private node: { readonly node: HTMLElement; cursor: string; draggable: string | null } | undefined

  /** Those that a press would pull now. */
  edges: Edges | undefined

  constructor(private readonly client: Client) {}

  decide({ target, clientX, clientY }: MouseEvent): void {
    const node = namedNode(target)
    if (!node || isAppArea(node)) return
    if (this.node?.node !== node) {
      this.leave()
      this.node = { node, cursor: node.style.cursor, draggable: node.getAttribute('draggable') }
    }
    const element = elementOf(this.client, node)
    const zoom = zoomOf(this.client)
    const { left, top } = node.getBoundingClientRect()
    const zone = zoneOf(node, (clientX - left) / zoom, (clientY - top) / zoom)
    const moves = !(element && isContainer(this.client, element)) && zone === 'moves'
    this.edges = zone !== 'moves' && element && isSelected(this.client, element.id) ? zone : undefined
    node.style.cursor = moves ? 'move' : this.edges ? cursorOf(this.edges) : ''
    node.draggable = moves
  }

  leave(): void {
    this.edges = undefined
    if (!this.node) return
    const { node, cursor, draggable } = this.node
    this.node = undefined
    node.style.cursor = cursor
    if (draggable === null) node.removeAttribute('draggable')
    else node.setAttribute('draggable', draggable)
  }
}

/** An element in the flow has a place of its own at the left and at the top, so only its other edges change its size. */
function zoneOf(node: HTMLElement, x: number, y: number): 'moves' | Edges {
  const { display, position } = node.ownerDocument.defaultView!.getComputedStyle(node)
  const edges: Edges = { x: bandOf(x, node.offsetWidth), y: bandOf(y, node.offsetHeight) }
  if (display === 'inline' || (edges.x === 0 && edges.y === 0)) return 'moves'
  if (position === 'absolute') return edges
  return edges.x === -1 || edges.y === -1 ? 'moves' : edges
}

/** A third of the element at each side, but at most 10 pixels. */
function bandOf(at: number, size: number): -1 | 0 | 1 {
  const band = Math.min(size / 3, 10)
  if (at <= band) return -1
  return at >= size - band ? 1 : 0
}
