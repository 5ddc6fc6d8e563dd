// Lets keyboard users reach everything that can be tapped, and press it with Enter or the space bar.

import type { Element } from './element'

const CONTROLS = 'button, a[href], input, select, textarea, [tabindex]'

/** Call it when the element's children exist. Buttons, links and fields need no help. */
export function makeReachable({ domObj, pageHandlers }: Element): void {
  if (!pageHandlers?.includes('onclick') || domObj.tabIndex >= 0) return
  domObj.tabIndex = 0
  // Screen readers don't tell of controls inside a button. So an element with controls doesn't become one.
  if (!domObj.hasAttribute('role') && !domObj.querySelector(CONTROLS)) domObj.setAttribute('role', 'button')
}

/** True when the key was a press of the element. */
export function pressByKey({ domObj, pageHandlers }: Element, event: KeyboardEvent): boolean {
  const isPress = event.key === 'Enter' || event.key === ' '
  const hasOwnPress = domObj.matches('button, a[href], input, select, textarea, [contenteditable]')
  if (!isPress || hasOwnPress || event.target !== domObj || !pageHandlers?.includes('onclick')) return false
  event.preventDefault()
  if (!event.repeat) domObj.click()
  return true
}
