// Lets keyboard users reach everything that can be tapped, and press it with Enter or the space bar.

import type { Element } from './element'

const CONTROLS = 'button, a[href], input, select, textarea, [tabindex]'

/** Call it when the element's children exist. Buttons, links and fields need no help. */
export function makeReachable(element: Element): void {
  const { domObj, pageHandlers } = element
  if (!pageHandlers?.includes('onclick') || domObj.tabIndex >= 0) return
  const node = element.partForKeys()
  if (!node) return
  node.tabIndex = 0
  // Screen readers don't tell of controls inside a button. So what has controls doesn't become one.
  if (!node.hasAttribute('role') && !holdsControls(node)) node.setAttribute('role', 'button')
  if (node === domObj) return
  node.addEventListener('keydown', (event) => {
    if (event.target !== node || !isPress(event)) return
    // Otherwise Enter would also press the page's own button.
    event.stopPropagation()
    press(node, event)
  })
}

export function holdsControls(node: HTMLElement): boolean {
  return node.querySelector(CONTROLS) !== null
}

/** True when the key was a press of the element. */
export function pressByKey({ domObj, pageHandlers }: Element, event: KeyboardEvent): boolean {
  const hasOwnPress = domObj.matches('button, a[href], input, select, textarea, [contenteditable]')
  if (!isPress(event) || hasOwnPress || event.target !== domObj || !pageHandlers?.includes('onclick'))
    return false
  press(domObj, event)
  return true
}

function isPress({ key }: KeyboardEvent): boolean {
  return key === 'Enter' || key === ' '
}

function press(node: HTMLElement, event: KeyboardEvent): void {
  // A list asks before the page does.
  const isPressed = event.defaultPrevented
  event.preventDefault()
  if (!event.repeat && !isPressed) node.click()
}
