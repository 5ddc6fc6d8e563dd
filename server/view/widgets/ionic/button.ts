import type { Colour } from '../../../../common/widgetTable'
import { RemElem } from '../../remElem'

export class IonButton extends RemElem {
  label?: string | null
  icon?: string | null
  iconPosition?: 'left' | 'right' | 'only'
  color?: Colour | null
  size?: 'small' | 'medium' | 'large'
  outline?: boolean
  clear?: boolean
  round?: boolean
  /** As wide as its surroundings, with a margin or without. */
  block?: boolean
  full?: boolean
  /** Floats over the content, at this edge. */
  fab?: 'top' | 'bottom'
  fabAlignment?: 'left' | 'right'
  /** The key that presses the button, for example "ENTER" or "CTRL-S". */
  cmdKey?: string
  /** Id of the element that gets the focus with a tap. */
  for?: string
}
