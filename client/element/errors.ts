// The error of an element: it marks the node, and a popup shows its text while the element has the focus.

import type { Element } from './element'
import './element.css'
import type { DialogElement } from '../ports'

/** An error that the application side has found, and the value that had it. */
export interface ServerError {
  message: string
  value: unknown
}

const INVALID = 'element-invalid'
const DATE_TYPES: ReadonlySet<string> = new Set(['date', 'datetime-local', 'month', 'time'])

export function setError(element: Element, message: string | undefined, fromServer: boolean): void {
  const { domObj } = element
  domObj.classList.toggle(INVALID, Boolean(message))
  if (message && domObj.matches('input, select, textarea')) domObj.setAttribute('aria-invalid', 'true')
  else domObj.removeAttribute('aria-invalid')
  if (!message) element.closePopup()
  element.errorMessage = message
  element.errorLine?.showError(message)
  if (!fromServer) return
  element.srvError = message ? { message, value: valueInError(element) } : undefined
}

/** The application side's error stays for as long as the field has the refused value. */
export function checkError(element: Element, final: boolean): void {
  const { srvError } = element
  if (srvError && srvError.value === valueInError(element)) element.setError(srvError.message)
  else element.setError(final && !isDateBeingTyped(element.domObj) ? validationMessage(element) : '', final)
}

export function drawErrorPopup(element: Element): void {
  const message = validationMessage(element) || element.errorMessage
  if (!message) return
  element.closePopup()
  const { view } = element
  const popup = view.createElement(
    {
      id: `${element.id}-error`,
      class: 'Dialog',
      options: { ref: { id: element.id, whisker: true } },
    },
    element,
    view,
  ) as DialogElement
  const image = document.createElement('div')
  image.className = 'error-popup-img'
  const text = document.createElement('div')
  text.textContent = message
  popup.domObj.classList.add('error-popup')
  popup.domObj.append(image, text)
  popup.positionElement()
  element.errorPopup = popup
}

export function closePopup(element: Element): void {
  const { errorPopup } = element
  element.errorPopup = undefined
  errorPopup?.close()
}

function validationMessage({ domObj }: Element): string {
  return 'validationMessage' in domObj ? String(domObj.validationMessage) : ''
}

function valueInError(element: Element): unknown {
  const { domObj } = element
  if (!('value' in domObj)) return 'value' in element ? element.value : undefined
  // The browser gives no text for a date that it can't read.
  const unreadable = isDateInput(domObj) && domObj.value === '' && domObj.validity.badInput
  return unreadable ? 'badinput' : domObj.value
}

/** An incomplete date has no value yet, but it is no error either while the user types. */
export function isDateBeingTyped(node: HTMLElement): boolean {
  return isDateInput(node) && node.value === '' && node === document.activeElement
}

/**
 * Somebody has typed a part of a date, and is about to type the others. Browsers take the 2 of 2027 for the year 2, and the 0 of
 * "07" for no date at all.
 */
export function isHalfDate(node: unknown): boolean {
  if (!isDateInput(node) || node !== document.activeElement) return false
  return node.validity.badInput || /^0\d{3}-/.test(node.value)
}

export function isDateInput(node: unknown): node is HTMLInputElement {
  return node instanceof HTMLInputElement && DATE_TYPES.has(node.type)
}
