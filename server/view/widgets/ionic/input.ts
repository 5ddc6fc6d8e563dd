/*
 * Gives the general input the label and the other properties that mobile fields share.
 */
import { Input } from '../input'
import type { InputType } from '../input'
import type { WithField } from './field'

const Base: WithField<typeof Input> = Input

export class IonInput extends Base {
  /**
   * `declare` narrows the type without creating a field, which could otherwise overwrite what the
   * base class has set.
   */
  declare type?: Exclude<InputType, 'select' | 'static' | 'checkbox' | 'radio'>
  /** Of a text area. */
  rows?: number
}
