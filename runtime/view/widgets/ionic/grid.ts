import { mobileWidgets } from '../../../../common/widgetTable'
import { fromRows } from '../fromRows'

export class IonGrid extends fromRows(mobileWidgets).IonGrid {
  /** Lets the user go from cell to cell with keys. A number leaves out so many rows at the top. */
  navigation?: boolean | number

  /** The ids of the two cells, and the direction from one to the other. */
  onNavigation?(
    event: { from: string; to: string; dir: 'next' | 'prev' | 'down' | 'up' | 'edit' | 'abort' },
    element: this,
  ): unknown
}
