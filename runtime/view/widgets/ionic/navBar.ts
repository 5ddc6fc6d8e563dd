import { mobileWidgets } from '../../../../common/widgetTable'
import type { ClickEvent, PageEvent } from '../../events'
import { fromRows } from '../fromRows'

export class IonNavBar extends fromRows(mobileWidgets).IonNavBar {
  /** Called for each step back from the page, whichever button takes it. The page then doesn't go back by itself. */
  onBackButton?(event: PageEvent, element: this): unknown
  /** Called when the menu's button is tapped. The menu then doesn't open by itself. */
  onMenuButton?(event: ClickEvent, element: this): unknown
}
