// Gives an element the focus as soon as the element can take it, and knows which keys it then needs.

import { getCursorPos } from '../input/caret'
import { isInPlace } from '../browser/motion'
import type { Element } from './element'

/** A focus that the element couldn't take yet. */
export interface FocusRetry {
  timer: ReturnType<typeof setTimeout>
  failures: number
}

const RETRY_DELAY = 100
const MOST_RETRIES = 16
const LEFT = 37
const RIGHT = 39
const EDITING_KEYS = 'AYZXCV'
/** Nodes inside an element that take the focus for it. */
const FOCUSABLE = [
  'input',
  'textarea:not([hidden])',
  '[contenteditable=true]',
  'button.item-cover',
  'div.range-knob-handle',
]

export function focus(element: Element): void {
  if (element.focusRetry && !canTakeFocus(element)) return
  cancelFocus(element)
  attemptFocus(element, 0)
}

export function blur(element: Element): void {
  cancelFocus(element)
  const focused = document.activeElement
  // The focus may be in a field inside the element.
  if (focused instanceof HTMLElement && element.domObj.contains(focused)) focused.blur()
}

export function cancelFocus(element: Element): void {
  clearTimeout(element.focusRetry?.timer)
  element.focusRetry = undefined
}

export const isButton = (node: HTMLElement): boolean =>
  ('type' in node && node.type === 'button') || node.tagName.includes('BUTTON')

export function activate({ domObj }: Element): void {
  // A field learns by the focus that its user has finished. He stays where he reads.
  domObj.focus({ preventScroll: isButton(domObj) })
  if (isButton(domObj)) domObj.click()
}

/** True for the keys that edit the text of a field: the clipboard's, undo, and arrows that still move the caret. */
export function claimsKey(node: HTMLElement, event: KeyboardEvent): boolean {
  if (!(node instanceof HTMLInputElement || node instanceof HTMLTextAreaElement)) return false
  if (event.ctrlKey || event.metaKey) return EDITING_KEYS.includes(String.fromCharCode(event.keyCode))
  const caret = getCursorPos(node)
  if (caret < 0) return false
  const { length } = node.value
  if (event.keyCode === LEFT) return caret > 0 || length === 0
  return event.keyCode === RIGHT && (caret < length || length === 0)
}

function attemptFocus(element: Element, failures: number): void {
  const wait = (run: () => void, delay: number): void => {
    const timer = setTimeout(() => {
      element.focusRetry = undefined
      run()
    }, delay)
    element.focusRetry = { timer, failures }
  }
  if (canTakeFocus(element)) wait(() => giveFocus(element), 0)
  else if (failures < MOST_RETRIES) wait(() => attemptFocus(element, failures + 1), RETRY_DELAY)
}

/** A moving element can't: browsers would scroll to a place that it hasn't reached yet. */
function canTakeFocus({ client, domObj }: Element): boolean {
  return isInPlace(domObj, client.root)
}

export function giveFocus(element: Element): void {
  const { domObj } = element
  const focused = document.activeElement
  // On a phone this closes the keyboard, even when the new node can't take the focus.
  if (focused instanceof HTMLElement && focused !== domObj) focused.blur()
  const isField = domObj.matches('input, textarea')
  const inner = isField ? null : FOCUSABLE.map((selector) => domObj.querySelector(selector)).find(Boolean)
  ;((inner as HTMLElement | null | undefined) ?? element.partForKeys() ?? domObj).focus()
}
