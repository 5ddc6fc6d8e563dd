import type { Reports } from '../../../../common/widgetTable'
import { mobileWidgets } from '../../../../common/widgetTable'
import { askClient } from '../../clientMethods'
import type { PageEvent } from '../../events'
import { fromRows } from '../fromRows'

const Base = fromRows(mobileWidgets)

export class IonMenu extends Base.IonMenu {
  /** The user can also open and close the menu. */
  static override readonly reports: Reports<keyof IonMenu> = { ...Base.IonMenu.reports, visible: 'state' }

  onVisibilityChange?(event: PageEvent, element: this): unknown
}

export class IonSplitPane extends Base.IonSplitPane {
  static override readonly reports: Reports<keyof IonSplitPane> = {
    ...Base.IonSplitPane.reports,
    exposed: 'state',
  }

  /** From this width on the menu stands beside the page. In pixels, or by name. */
  when?: 'xs' | 'sm' | 'md' | 'lg' | 'xl' | 'never' | number

  onChange?(event: PageEvent, element: this): unknown

  /** Whether the menu stands beside the page now. */
  isExposed(): Promise<boolean> {
    return askClient(this, 'isExposed')
  }
}
