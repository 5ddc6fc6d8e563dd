/** Calls the function for the press on a node, and for all movements until it ends, wherever that is. */
export function whilePressed(node: HTMLElement, move: (event: PointerEvent) => void): void {
  node.style.touchAction = 'none'
  node.addEventListener('pointerdown', (event) => {
    if (event.button !== 0) return
    node.setPointerCapture(event.pointerId)
    move(event)
  })
  node.addEventListener('pointermove', (event) => node.hasPointerCapture(event.pointerId) && move(event))
}

/** The place of the pointer in the node, from 0 to 1, from the left and from above. */
export function placeIn(node: HTMLElement, { clientX, clientY }: PointerEvent): [x: number, y: number] {
  const { left, top, width, height } = node.getBoundingClientRect()
  const within = (part: number): number => Math.min(1, Math.max(0, part))
  return [within((clientX - left) / width), within((clientY - top) / height)]
}
