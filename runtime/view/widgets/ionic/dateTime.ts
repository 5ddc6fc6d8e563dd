import type { Reports } from '../../../../common/widgetTable'
import { RemElem } from '../../remElem'
import type { Showing } from '../../remElem'
import { LOCAL_DATE_TIME } from '../input'
import type { WithField } from './field'

const Base: WithField<typeof RemElem> = RemElem

/** A date, a time of day, or both. */
export class IonDateTime extends Base {
  static override readonly reports: Reports<keyof IonDateTime> = { ...RemElem.reports, value: 'input' }

  /** The value is what the user reads on the wheels, whatever the device's time zone. */
  static override showingOf(): Showing {
    return { property: 'value', dateFormat: LOCAL_DATE_TIME }
  }

  value?: string | Date | null
  min?: string | Date | null
  /** Without it the wheels end with the new year after the present value, or after today. A lease needs one. */
  max?: string | Date | null
  /** Such as "DD/MM/YYYY", which is the usual one. */
  displayFormat?: string
  /** A format whose parts are the wheels, where these differ from the shown date. */
  pickerFormat?: string
  cancelText?: string
  doneText?: string
  /** Minutes between two choices. */
  step?: number
  /**
   * Whether wheels replace the browser's own field: 0 never, 1 on phones and tablets, 2 everywhere. Only the design can
   * set it.
   */
  usePicker?: 0 | 1 | 2

  /** Gets the new value. */
  onChange?(value: string, element: this): unknown
}
