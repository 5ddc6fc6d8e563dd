import { mobileWidgets } from '../../../../common/widgetTable'
import { fromRows } from '../fromRows'

export class IonGrid extends fromRows(mobileWidgets).IonGrid {
  /** Keys lead from cell to cell. A number is that of the rows at the top which they leave out. */
  navigation?: boolean | number

  /** The ids of two cells, and the way between them. */
  onNavigation?(
    event: { from: string; to: string; dir: 'next' | 'prev' | 'down' | 'up' | 'edit' | 'abort' },
    element: this,
  ): unknown
}
