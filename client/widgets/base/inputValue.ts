// Converts a value to what a field shows, and what the user has entered to a value.

import { moment } from '../../../common/moment'
import { plainText } from '../../../common/texts'
import { isDateBeingTyped } from '../../element/errors'
import type { NumberField } from './numberField'
import { shownNumber } from './numberText'

export type Field = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement

const DATE_FORMATS: ReadonlyMap<string, string> = new Map([
  ['date', 'YYYY-MM-DD'],
  ['datetime-local', 'YYYY-MM-DDTHH:mm'],
])

export function isField(node: HTMLElement): node is Field {
  return (
    node instanceof HTMLInputElement ||
    node instanceof HTMLTextAreaElement ||
    node instanceof HTMLSelectElement
  )
}

export function isRadio(node: HTMLElement): node is HTMLInputElement {
  return node instanceof HTMLInputElement && node.type === 'radio'
}

/** Whether the value can be shown. 0 and false can. */
export function isPresent(value: unknown): boolean {
  return value !== null && value !== undefined && value !== ''
}

/** The value as the text that a field of this type takes. */
export function fieldText(type: string, value: unknown): string {
  if (!isPresent(value)) return ''
  if (type === 'number') return shownNumber(plainText(value))
  const format = DATE_FORMATS.get(type)
  if (!format) return plainText(value)
  const date = moment(value as string | number | Date)
  return date.isValid() ? date.format(format) : ''
}

/** The property that the user has changed, and its value. `number`: the field is for numbers. */
export function editedProperty(
  field: Field,
  number: NumberField | undefined,
): { name: 'checked' | 'value'; value: unknown } {
  if (number) return { name: 'value', value: number.value }
  const isChoice = field instanceof HTMLInputElement && (field.type === 'checkbox' || field.type === 'radio')
  return isChoice ? { name: 'checked', value: field.checked } : { name: 'value', value: field.value }
}

/** What is wrong with the field's value, as the browser or the application side says. */
export function errorText(field: Field): string {
  return isDateBeingTyped(field) ? '' : field.validationMessage
}
