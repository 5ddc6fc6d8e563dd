import { plainText } from '../../../common/texts'
import { bootstrapWidgets } from '../../../common/widgets/bootstrap'
import { declareProperties } from '../../widget'
import type { PropertyTable } from '../../widget'
import { Button } from '../base/button'
import { setCommandKey } from '../base/commandKey'
import { create } from '../kit/create'
import { rowProperties } from '../kit/tableWidgets'

const properties = declareProperties<BSButton>({
  ...rowProperties(bootstrapWidgets.BSButton),
  cmdKey: setCommandKey,
  label(button, text: unknown) {
    if (!button.label.isConnected) button.domObj.append(button.label)
    button.label.textContent = plainText(text ?? '')
  },
})

export class BSButton extends Button {
  readonly label = create('span')

  override get properties(): PropertyTable {
    return properties
  }

  protected override createNode(description: Parameters<Button['createNode']>[0]): HTMLElement {
    const node = super.createNode(description)
    node.className = bootstrapWidgets.BSButton.words
    return node
  }
}
