import type { Colour } from '../../../../common/widgetTable'
import { Input } from '../input'

/** A field to search with. What is typed reaches the application side with `onInput`, or when the user is done. */
export class IonSearchbar extends Input {
  color?: Colour | null
  /** Shows a button that empties and leaves the field, while the user is in it. */
  showCancel?: boolean
  /** On Android it is an arrow. */
  cancelText?: string
  clearOnFocus?: boolean
  /** A tap elsewhere leaves the field and does nothing else. */
  preventClick?: boolean

  onClear?(event: undefined, element: this): unknown
  onCancel?(event: undefined, element: this): unknown
}
