// Every kind of field: a line of text, a number, a date, a choice, a file.

import type { ListItem } from '../../../common/screens'
import type { Reports } from '../../../common/widgetTable'
import { askClient, callClient } from '../clientMethods'
import type { File } from '../../fs/file'
import type { PageEvent } from '../../../common/events'
import { RemElem } from '../remElem'
import type { Showing } from '../remElem'

export type InputType =
  | 'text'
  | 'password'
  | 'number'
  | 'date'
  | 'datetime'
  | 'datetime-local'
  | 'time'
  | 'month'
  | 'week'
  | 'email'
  | 'tel'
  | 'url'
  | 'search'
  | 'color'
  | 'range'
  | 'checkbox'
  | 'radio'
  | 'file'
  | 'textarea'
  | 'select'
  /** Text that can't be edited. */
  | 'static'

export const LOCAL_DATE_TIME = 'YYYY-MM-DDTHH:mm'
const DATE_FORMATS: ReadonlyMap<unknown, string> = new Map([
  ['date', 'YYYY-MM-DD'],
  ['datetime', LOCAL_DATE_TIME],
  ['datetime-local', LOCAL_DATE_TIME],
  ['time', 'HH:mm'],
])

export interface TextSelection {
  start: number
  end: number
  text: string
}

export class Input extends RemElem {
  static override readonly reports: Reports<keyof Input> = {
    ...RemElem.reports,
    value: 'input',
    checked: 'input',
    errorText: 'input',
  }

  static override showingOf(element: RemElem): Showing {
    const type = element.get('type')
    return { property: type === 'checkbox' ? 'checked' : 'value', dateFormat: DATE_FORMATS.get(type) }
  }

  type?: InputType
  value?: string | number | boolean | null
  checked?: boolean
  /** The choices of a select. */
  /** In a design `id` makes the texts of a choice translatable. */
  list?: readonly (ListItem & { id?: string })[]
  /** Only one radio field of a group can be chosen. */
  radioGroup?: string
  placeholder?: string
  required?: boolean
  /** An iPhone offers a minus for numbers only where this is below 0. */
  min?: string | number
  max?: string | number
  /** Without it a number field only takes whole numbers, unless it shows a column with decimals. "any" takes all. */
  step?: string | number
  maxLength?: number
  pattern?: string
  multiple?: boolean
  accept?: string
  autocomplete?: string
  /** The key that brings its user into the field. There it does nothing: with "ENTER", typed text isn't told by that key. */
  cmdKey?: string
  dontHoldCaret?: boolean

  onChange?(event: PageEvent, element: this): unknown
  /** Called for each key press, not only when the user has finished. */
  onInput?(event: PageEvent, element: this): unknown
  onSelectionChange?(event: TextSelection, element: this): unknown
  /**
   * The user has chosen files; they are on the application side now. There they take room until the session ends, so whoever
   * takes hundreds removes each one after its work.
   */
  onUpload?(files: readonly File[], element: this): unknown

  getSelection(): Promise<TextSelection> {
    return askClient(this, 'getSelection')
  }

  setSelection(start: number, end: number): void {
    callClient(this, 'setSelection', [start, end])
  }

  /** Runs an editing command on the selection; without an argument "copy". Gives whether the page has done it. */
  copySelection(action?: string): Promise<boolean> {
    return askClient(this, 'copySelection', [action])
  }
}
