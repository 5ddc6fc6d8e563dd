// Finds the place of a tooltip beside its element.

import { autoPlacement, computePosition, flip, inline, offset, shift } from '@floating-ui/dom'
import type { Placement } from '@floating-ui/dom'

const DISTANCE = 6

/** "auto" takes the side with the most room. */
export async function placeTooltip(
  node: HTMLElement,
  bubble: HTMLElement,
  placement: Placement | 'auto',
): Promise<void> {
  const side = placement === 'auto' ? autoPlacement() : flip()
  const { x, y } = await computePosition(node, bubble, {
    strategy: 'fixed',
    ...(placement !== 'auto' && { placement }),
    middleware: [inline(), offset(DISTANCE), side, shift({ padding: DISTANCE })],
  })
  bubble.style.left = `${x}px`
  bubble.style.top = `${y}px`
}
