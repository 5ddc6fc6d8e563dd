// Enter moves the focus from field to field. After the last field comes the first one. Tab is the browser's.

import { isShown } from '../../widget'
import type { Element, View } from '../../widget'

/** On a phone, the keyboard would close for buttons and text areas. */
const ON_PHONES = 'input'
const ELSEWHERE = 'input, textarea, button.item-cover, div.range-knob-handle'

/** Enter moves the focus from this field to the next, unless the page has a button for that key. */
export function goOnWithEnter(element: Element, root: HTMLElement): void {
  root.addEventListener('keydown', (event) => {
    const { target } = event
    if (event.key !== 'Enter' || event.isComposing || event.defaultPrevented) return
    if (!(target instanceof HTMLElement) || !target.matches(ELSEWHERE) || target.matches('textarea')) return
    const isField = target.matches(ON_PHONES)
    if (!isField && (element.client.mainFrame.device.isMobile || !element.handleCustomNavigation())) return
    // The text that was typed so far is reported first.
    if (element.view.findElementToActivate('ENTER')) return
    event.preventDefault()
    if (isField) target.blur()
    if (element.handleCustomNavigation()) focusNextInput(element.view, target)
  })
}

function focusNextInput(view: View, current: HTMLElement): void {
  const isPhone = view.client.mainFrame.device.isMobile
  const kinds = isPhone ? ON_PHONES : ELSEWHERE
  const fields = view
    .rootNodes()
    .flatMap((root) => [root, ...root.querySelectorAll<HTMLElement>(kinds)])
    .filter((node) => node.matches(kinds))
  const at = fields.indexOf(current)
  if (at < 0) return
  const others = [...fields.slice(at + 1), ...fields.slice(0, at)]
  const next = others.find(isFocusable)
  next?.focus()
  if (!isPhone && next instanceof HTMLInputElement) next.select()
}

function isFocusable(field: HTMLElement): boolean {
  return !field.matches(':disabled') && isShown(field)
}
