// Icons of the kit's own font, which makes them of their names, and the widgets that show one.

import { plainText } from '../../../common/texts'
import { materialWidgets } from '../../../common/widgets/material'
import type { WidgetRow } from '../../../common/widgetTable'
import { declareProperties } from '../../widget'
import type { ElementDescription, PropertyTable } from '../../widget'
import { Button } from '../base/button'
import { setCommandKey } from '../base/commandKey'
import { create } from '../kit/create'
import { rowNode, rowProperties } from '../kit/tableWidgets'

export function showIcon(node: HTMLElement, icon: unknown): void {
  const name = plainText(icon ?? '')
  // The button or the text beside the icon says what it means.
  node.ariaHidden = 'true'
  node.className = 'material-icons'
  node.dataset.icon = name
  node.hidden = name === ''
}

const common = {
  cmdKey: setCommandKey,
  tag: () => undefined,
  icon(button: IconButton, icon: unknown) {
    if (!button.icon.isConnected) button.domObj.append(button.icon)
    showIcon(button.icon, icon)
    button.iconName = plainText(icon ?? '').replaceAll('_', ' ')
    button.showName()
  },
  title(button: IconButton, title: unknown) {
    button.domObj.title = plainText(title ?? '')
    button.showName()
  },
}

/** A button that can show an icon after its text. */
class IconButton extends Button {
  readonly icon = create('span')
  iconName = ''

  /** A button without a text needs a name: its title, or else that of its icon. */
  showName(): void {
    const { domObj, iconName } = this
    domObj.ariaLabel = domObj.textContent || domObj.title || !iconName ? null : iconName
  }
}

function iconButton(row: WidgetRow): typeof IconButton {
  const properties = declareProperties<IconButton>({ ...rowProperties(row), ...common })
  return class extends IconButton {
    override get properties(): PropertyTable {
      return properties
    }

    protected override createNode(description: ElementDescription): HTMLElement {
      return rowNode(row, description)
    }
  }
}

export const MDButton = iconButton(materialWidgets.MDButton)
export const MDFooterButton = iconButton(materialWidgets.MDFooterButton)
export const MDListAction = iconButton(materialWidgets.MDListAction)
export const MDListIcon = iconButton(materialWidgets.MDListIcon)
