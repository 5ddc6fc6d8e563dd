// A heading, a paragraph or a few words. Its error is shown when the user points at it.

import { mobileWidgets } from '../../../common/widgetTable'
import { declareProperties } from '../../widget'
import type { ElementDescription, PropertyTable } from '../../widget'
import { Container } from '../base/container'
import { rowNode, rowProperties } from '../kit/tableWidgets'

const properties = declareProperties(rowProperties(mobileWidgets.IonText))

export class IonText extends Container {
  override get properties(): PropertyTable {
    return properties
  }

  protected override createNode(description: ElementDescription): HTMLElement {
    return rowNode(mobileWidgets.IonText, description)
  }

  override setError(message: string | undefined, fromServer?: boolean): void {
    super.setError(message, fromServer)
    this.addTooltip(message || undefined)
  }
}
