// What the user can tap he can also reach with the keyboard, and press with Enter or the space bar.

import type { Element } from './element'

const CONTROLS = 'button, a[href], input, select, textarea, [tabindex]'

/** For an element whose children are there. Buttons, links and fields can do it by themselves. */
export function makeReachable({ domObj, pageHandlers }: Element): void {
  if (!pageHandlers?.includes('onclick') || domObj.tabIndex >= 0) return
  domObj.tabIndex = 0
  // Inside a button nobody would be told of further controls.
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
