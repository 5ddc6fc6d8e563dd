import type { Reports } from '../../../../common/widgetTable'
import { mobileWidgets } from '../../../../common/widgetTable'
import { callClient } from '../../clientMethods'
import type { PageEvent } from '../../events'
import { fromRows } from '../fromRows'

const Base = fromRows(mobileWidgets).IonList

export class IonList extends Base {
  static override readonly reports: Reports<keyof IonList> = {
    ...Base.reports,
    value: 'input',
    errorText: 'input',
  }

  /** For a radio group: the value of the chosen button. */
  value?: string | number | boolean | null

  onChange?(event: PageEvent, element: this): unknown
  /** The user has pulled the list down to load it again. The list shows that it is loading until `refreshCompleted`. */
  onRefresh?(event: object, element: this): unknown

  refreshCompleted(): void {
    callClient(this, 'refreshCompleted')
  }
}
