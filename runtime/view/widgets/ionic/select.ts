import type { ListItem } from '../../../../common/screens'
import type { Reports } from '../../../../common/widgetTable'
import type { PageEvent } from '../../../../common/events'
import { RemElem, shownBy } from '../../remElem'
import type { WithField } from './field'

const Base: WithField<typeof RemElem> = RemElem

/**
 * A choice from a list. The choices stand in `list`, or come from a data map: `map.attachElement(select, 'data',
 * ['Codice', 'Nome'])`.
 */
export class IonSelect extends Base {
  static override readonly reports: Reports<keyof IonSelect> = {
    ...RemElem.reports,
    value: 'input',
    selectedText: 'state',
  }

  static override showingOf = shownBy('value')

  /** The value of the choice. With `multiple`, all chosen values with commas between them. */
  value?: string | number | boolean | null
  /** The texts of the chosen values, as the renderer has last reported them. */
  selectedText?: string
  /** In a design `id` makes the texts of a choice translatable. */
  list?: readonly (ListItem & { id?: string })[]
  multiple?: boolean
  /** Shows the chosen texts one by one, each with a button that takes it away. */
  useChips?: boolean

  // --- The box with the choices; its title is `title`, or else the label ---
  subtitle?: string
  okText?: string
  cancelText?: string
  /** Shows a field above the choices in which the user can search them. */
  canFilter?: boolean
  filterText?: string
  /** A tap on a choice closes the box, without a button. */
  clickToAccept?: boolean
  /** The box opens over the field instead of the middle of the page. */
  inplace?: boolean
  maxWidth?: string
  /** The height of the list of choices. */
  maxHeight?: string
  /** Class words or styles. */
  popupClass?: string

  onChange?(event: PageEvent | undefined, element: this): unknown
}
