// Circles that spread from where an element was pressed.

import { move } from '../motion'
import './ripple.css'
import type { AnimationDefinition } from '../../common/animations'

const SVG = 'http://www.w3.org/2000/svg'
const EASINGS: ReadonlyMap<string, string> = new Map([
  ['ease', 'ease'],
  ['ease-in', 'ease-in'],
  ['ease-in-out', 'ease-in-out'],
])

/** `onEnd` runs when the circle has faded. */
export function spreadRipple(node: HTMLElement, definition: AnimationDefinition, onEnd: () => void): void {
  const { color, radius, posX, posY, duration, easing = '' } = definition
  const ripple = document.createElementNS(SVG, 'svg')
  ripple.setAttribute('class', 'animation-ripple-container')
  const circle = document.createElementNS(SVG, 'circle')
  const attributes = {
    cx: posX || '50%',
    cy: posY || '50%',
    r: radius || 150,
    fill: color || 'rgba(255,255,255,0.3)',
  }
  for (const [name, value] of Object.entries(attributes)) circle.setAttribute(name, String(value))
  ripple.append(circle)
  // The circle covers the nearest node with a position, which must therefore be this one.
  if (getComputedStyle(node).position === 'static') node.style.position = 'relative'
  node.prepend(ripple)
  const motion = { duration: duration || 400, easing: EASINGS.get(easing) ?? 'ease-out' }
  const spread = [{ transform: 'scale(0)' }, { transform: 'scale(1)' }] as const
  move(circle, spread, motion)
  move(ripple, [{ opacity: '1' }, { opacity: '0' }], motion, () => {
    ripple.remove()
    onEnd()
  })
}
