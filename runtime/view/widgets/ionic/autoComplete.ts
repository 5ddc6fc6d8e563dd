import type { ListItem } from '../../../../common/screens'
import type { Reports } from '../../../../common/widgetTable'
import { callClient } from '../../clientMethods'
import type { PageEvent } from '../../../../common/events'
import { RemElem, shownBy } from '../../remElem'
import type { WithField } from './field'

/** A choice: its value `v` and its text `n`. */
export interface Suggestion extends ListItem {
  /** Styles, or class words. */
  s?: string
  /** Address of a picture, or "ion:" and the name of an icon. */
  src?: string
}

const Base: WithField<typeof RemElem> = RemElem

export class IonAutoComplete extends Base {
  static override readonly reports: Reports<keyof IonAutoComplete> = {
    ...RemElem.reports,
    value: 'input',
    filter: 'input',
    selectedText: 'input',
  }

  static override showingOf = shownBy('value')

  value?: unknown
  /** What the user has typed to find a choice. The application side can set it to show another text meanwhile. */
  filter?: string | null
  /** The text of the value. */
  selectedText?: string | null
  list?: readonly Suggestion[]
  /** Lets the user enter a text that isn't among the choices. */
  acceptNewValues?: boolean
  /** When the user leaves the field, it takes the selected choice, or the first one. */
  autoAccept?: boolean
  /** Shows all choices when the user taps the field. */
  openOnFocus?: boolean
  /** Adds an empty choice. */
  allowNull?: boolean
  /** Keeps the list open when the user leaves the field. */
  dontClose?: boolean
  /** The user can't type, only choose. */
  noFilter?: boolean
  /** Which part of the page is dimmed around the list: none, the list's side of the field, or everything. */
  backdrop?: 'none' | 'combo' | 'all'
  /** Class words of the list. */
  comboClass?: string

  /** The user has chosen. */
  onChange?(event: PageEvent & { newValue?: true }, element: this): unknown
  /** Finds the choices for `filter` and sets them as `list`. Without this handler the page searches the list. */
  onFilter?(event: undefined, element: this): unknown

  openCombo(text?: string, takesFocus?: boolean): void {
    callClient(this, 'openCombo', [text, takesFocus])
  }

  setSelection(start: number, end: number): void {
    callClient(this, 'setSelection', [start, end])
  }
}
