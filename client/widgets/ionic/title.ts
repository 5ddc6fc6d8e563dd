// The title of a bar.

import { mobileWidgets } from '../../../common/widgetTable'
import { plainText } from '../../../common/texts'
import { declareProperties } from '../../widget'
import type { PropertyTable } from '../../widget'
import { Container } from '../base/container'
import { rowProperties } from '../kit/tableWidgets'

const properties = declareProperties<IonTitle>({
  ...rowProperties(mobileWidgets.IonTitle),
  innerText: (title, value: unknown) => (title.text.textContent = plainText(value ?? '')),
})

export class IonTitle extends Container {
  readonly text = document.createElement('div')

  override get properties(): PropertyTable {
    return properties
  }

  protected override createNode(): HTMLElement {
    const node = document.createElement('ion-title')
    this.text.className = 'toolbar-title'
    node.append(this.text)
    return node
  }
}
