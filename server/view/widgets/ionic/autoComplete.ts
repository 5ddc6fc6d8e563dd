import type { ListItem } from '../../../../common/screens'
import type { Reports } from '../../../../common/widgetTable'
import { callClient } from '../../clientMethods'
import type { PageEvent } from '../../events'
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
  /** What the user has typed to find a choice. Set by the application side it is what the field shows meanwhile. */
  filter?: string | null
  /** The text of the value. */
  selectedText?: string | null
  list?: readonly Suggestion[]
  /** A text that no choice has can become the value. */
  acceptNewValues?: boolean
  /** Whoever leaves the field takes the selected choice, or the first one. */
  autoAccept?: boolean
  /** A tap on the field offers all choices. */
  openOnFocus?: boolean
  /** Offers an empty choice. */
  allowNull?: boolean
  /** The list stays when the user leaves the field. */
  dontClose?: boolean
  /** The user can only choose. */
  noFilter?: boolean
  /** What is dimmed around the list: nothing, its own side of the field, or both. */
  backdrop?: 'none' | 'combo' | 'all'
  /** Class words of the list. */
  comboClass?: string

  /** The user has chosen. */
  onChange?(event: PageEvent & { newValue?: true }, element: this): unknown
  /** Finds the choices for `filter`, and sets them as `list`. Without it the list is searched in the page. */
  onFilter?(event: undefined, element: this): unknown

  openCombo(text?: string, takesFocus?: boolean): void {
    callClient(this, 'openCombo', [text, takesFocus])
  }

  setSelection(start: number, end: number): void {
    callClient(this, 'setSelection', [start, end])
  }
}
