import type { Colour } from '../../../../common/widgetTable'
import { Input } from '../input'

/**
 * A field for searching. `onInput` brings the text while the user types; without that handler it comes when he has
 * finished.
 */
export class IonSearchbar extends Input {
  color?: Colour | null
  /** While the user is in the field, shows a button that empties and leaves it. */
  showCancel?: boolean
  /** The text of that button. Android shows an arrow instead. */
  cancelText?: string
  clearOnFocus?: boolean
  /** A tap outside only leaves the field, and does nothing else. */
  preventClick?: boolean

  onClear?(event: undefined, element: this): unknown
  onCancel?(event: undefined, element: this): unknown
}
