import { mobileWidgets } from '../../../../common/widgetTable'
import type { ClickEvent, PageEvent } from '../../events'
import { fromRows } from '../fromRows'

export class IonNavBar extends fromRows(mobileWidgets).IonNavBar {
  /** Takes every step back from the page, by whatever button. */
  onBackButton?(event: PageEvent, element: this): unknown
  /** In place of opening the menu. */
  onMenuButton?(event: ClickEvent, element: this): unknown
}
