// How far elements were moved from their places. Their nodes keep it, for whoever moves them next.

interface Offset {
  x: number
  y: number
}

export function offsetOf({ dataset }: HTMLElement): Offset {
  return { x: Number(dataset.x) || 0, y: Number(dataset.y) || 0 }
}

export function shift(node: HTMLElement, dx: number, dy: number): void {
  const { x, y } = offsetOf(node)
  place(node, { x: x + dx, y: y + dy })
}

/** Without an offset the element returns to its place. */
export function place(node: HTMLElement, offset: Offset | undefined): void {
  node.style.transform = offset ? `translate(${offset.x}px, ${offset.y}px)` : ''
  for (const axis of ['x', 'y'] as const)
    if (offset) node.dataset[axis] = String(offset[axis])
    else delete node.dataset[axis]
}
