// What stands around the field of a widget: a label in front of it, an error line and a clear button behind it. The item
// that holds them shows whether the field has a value or the focus.

import { plainText } from '../../../common/texts'
import type { Element } from '../../widget'

export interface FieldParts {
  /** Outermost node of the widget, without the label. */
  readonly root: HTMLElement
  readonly label: HTMLElement
  readonly clearButton: HTMLButtonElement
}

const LABEL_POSITIONS = ['fixed', 'stacked', 'floating', 'hidden']

export function createField(tag: string): FieldParts {
  const label = document.createElement('ion-label')
  const clearButton = document.createElement('button')
  clearButton.type = 'button'
  clearButton.className = 'text-input-clear-icon disable-hover button button-clear want-click'
  clearButton.hidden = true
  clearButton.setAttribute('aria-label', 'Cancella')
  const root = document.createElement(tag)
  root.append(clearButton)
  return { root, label, clearButton }
}

/** The label belongs to the field, also for those who don't see it; a hidden one still says what the field is. */
export function setLabel({ label }: FieldParts, field: HTMLElement, text: unknown): void {
  label.textContent = plainText(text ?? '')
  if (label.textContent) field.setAttribute('aria-label', label.textContent)
  else field.removeAttribute('aria-label')
}

export function setLabelPosition({ root, label }: FieldParts, position: unknown): void {
  const item = itemAround(root)
  for (const known of LABEL_POSITIONS) {
    label.toggleAttribute(known, known === position)
    item?.classList.toggle(`item-label-${known}`, known === position)
  }
}

/** The item looks different with a value and with the focus. */
export function showState({ root }: FieldParts, state: { hasValue?: boolean; hasFocus?: boolean }): void {
  const item = itemAround(root)
  if (state.hasValue !== undefined) item?.classList.toggle('input-has-value', state.hasValue)
  if (state.hasFocus !== undefined) item?.classList.toggle('input-has-focus', state.hasFocus)
}

/** `prefix` begins the class word of the error line: "input", "select". */
export function showError(
  element: Element,
  root: HTMLElement,
  prefix: string,
  message: string | undefined,
): void {
  const words = `${prefix}-error-message`
  const known = [...root.children].find((child) => child.classList.contains(words))
  root.parentElement?.classList.toggle('is-invalid', Boolean(message))
  element.domObj.setAttribute('aria-invalid', String(Boolean(message)))
  if (!message && !known) return
  const line = known ?? root.appendChild(document.createElement('div'))
  line.className = words
  line.id = `${element.id}-message`
  line.textContent = message ?? ''
  line.toggleAttribute('hidden', !message)
  line.setAttribute('role', 'alert')
  element.domObj.setAttribute('aria-describedby', line.id)
}

/** Runs `clear` on a press, before the field could lose the focus by it. */
export function onClear({ clearButton }: FieldParts, clear: (event: Event) => void): void {
  clearButton.addEventListener('pointerdown', (event) => event.preventDefault())
  clearButton.addEventListener('click', (event) => {
    event.stopPropagation()
    clear(event)
  })
}

export function itemAround(node: HTMLElement): HTMLElement | null {
  return node.closest<HTMLElement>('.item')
}
