// Circles that spread from where an element was pressed.

import { createSvg } from '../browser/createSvg'
import { move } from '../browser/motion'
import './ripple.css'
import type { AnimationDefinition } from '../../common/animations'

const EASINGS: ReadonlyMap<string, string> = new Map([
  ['ease', 'ease'],
  ['ease-in', 'ease-in'],
  ['ease-in-out', 'ease-in-out'],
])

/** Ends the ripple that runs in a node. */
const running = new WeakMap<HTMLElement, () => void>()

/** `onEnd` runs when the circle has faded, or when the node's next ripple begins. */
export function spreadRipple(node: HTMLElement, definition: AnimationDefinition, onEnd: () => void): void {
  running.get(node)?.()
  const { color, radius, posX, posY, duration, easing = '' } = definition
  const circle = createSvg('circle', {
    cx: posX || '50%',
    cy: posY || '50%',
    r: radius || 150,
    fill: color || 'rgba(255,255,255,0.3)',
  })
  const ripple = createSvg('svg', { class: 'animation-ripple-container' }, circle)
  // The circle covers the nearest node with a position, which must therefore be this one.
  const ownPosition = node.style.position
  if (getComputedStyle(node).position === 'static') node.style.position = 'relative'
  node.prepend(ripple)
  const motion = { duration: duration || 400, easing: EASINGS.get(easing) ?? 'ease-out' }
  const spread = [{ transform: 'scale(0)' }, { transform: 'scale(1)' }] as const
  move(circle, spread, motion)
  const end = (): void => {
    if (running.get(node) !== end) return
    running.delete(node)
    ripple.remove()
    node.style.position = ownPosition
    onEnd()
  }
  running.set(node, end)
  move(ripple, [{ opacity: '1' }, { opacity: '0' }], motion, end)
}
