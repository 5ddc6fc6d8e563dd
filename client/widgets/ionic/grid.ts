// Rows of cells. Keys can lead from one cell to the next.

import { mobileWidgets } from '../../../common/widgetTable'
import { declareProperties } from '../../widget'
import type { ElementDescription, PropertyTable } from '../../widget'
import { Container } from '../base/container'
import { rowNode, rowProperties } from '../kit/tableWidgets'
import type { GridKeys } from './gridKeys'

const properties = declareProperties<IonGrid>({
  ...rowProperties(mobileWidgets.IonGrid),
  navigation: (grid, headers: boolean | number | null) => grid.navigate(headers ?? false),
})

export class IonGrid extends Container {
  private headers: boolean | number = false
  private keys: GridKeys | undefined

  override get properties(): PropertyTable {
    return properties
  }

  protected override createNode(description: ElementDescription): HTMLElement {
    return rowNode(mobileWidgets.IonGrid, description)
  }

  protected override get ownEvents(): readonly string[] {
    return [...super.ownEvents, 'onNavigation']
  }

  /** Switches the keys on or off. A number leaves out so many rows at the top. */
  navigate(headers: boolean | number): void {
    this.headers = headers
    if (headers || this.keys) this.follow().catch(reportError)
  }

  private async follow(): Promise<void> {
    // Few grids need this code, so it is loaded on demand.
    const { watchGridKeys } = await import('./gridKeys')
    const headers = Number(this.headers === true ? 0 : this.headers)
    if (this.headers === false || this.headers === 0) {
      this.keys?.stop()
      this.keys = undefined
    } else if (this.keys) {
      this.keys.headers = headers
    } else {
      this.keys = watchGridKeys(this.domObj, headers, (from, to, dir) => {
        if (this.asked.has('onNavigation')) this.sendEvent('onNavigation', { from: from.id, to: to.id, dir })
      })
    }
  }
}
