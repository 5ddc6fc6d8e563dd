import { Input } from '../input'
import type { InputType } from '../input'
import type { WithField } from './field'

const Base: WithField<typeof Input> = Input

export class IonInput extends Base {
  declare type?: Exclude<InputType, 'select' | 'static' | 'checkbox' | 'radio'>
  /** The number of lines of a text area. */
  rows?: number
  /** Whether number keys replace the phone's keyboard: 0 never, 1 on phones and tablets, 2 everywhere. */
  numPad?: 0 | 1 | 2
}
