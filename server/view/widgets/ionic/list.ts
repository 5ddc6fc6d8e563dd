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

  /** Of the chosen radio button, for a list that is a radio group. */
  value?: string | number | boolean | null

  onChange?(event: PageEvent, element: this): unknown
  /** The user has pulled the list down to have it loaded anew; `refreshCompleted` ends the wait. */
  onRefresh?(event: object, element: this): unknown

  refreshCompleted(): void {
    callClient(this, 'refreshCompleted')
  }
}
