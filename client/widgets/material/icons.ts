// The set's names of icons, and the icons of the app that show the same. Widgets that show one.

import { plainText } from '../../../common/texts'
import { materialWidgets } from '../../../common/widgets/material'
import type { WidgetRow } from '../../../common/widgetTable'
import { declareProperties } from '../../widget'
import type { Client, ElementDescription, PropertyTable } from '../../widget'
import { Button } from '../base/button'
import { setCommandKey } from '../base/commandKey'
import { create } from '../kit/create'
import { setIcon } from '../kit/icons'
import { rowNode, rowProperties } from '../kit/tableWidgets'

/** Icons that both know by the same name aren't listed. */
const NAMES: ReadonlyMap<string, string> = new Map([
  ['delete', 'trash'],
  ['edit', 'create'],
  ['done', 'checkmark'],
  ['check', 'checkmark'],
  ['clear', 'close'],
  ['cancel', 'close-circle'],
  ['check_circle', 'checkmark-circle'],
  ['add_circle', 'add-circle'],
  ['favorite', 'heart'],
  ['favorite_border', 'heart-empty'],
  ['star_border', 'star-outline'],
  ['star_half', 'star-half'],
  ['more_vert', 'more'],
  ['more_horiz', 'more'],
  ['account_circle', 'contact'],
  ['email', 'mail'],
  ['phone', 'call'],
  ['place', 'pin'],
  ['location_on', 'pin'],
  ['shopping_cart', 'cart'],
  ['add_shopping_cart', 'cart'],
  ['event', 'calendar'],
  ['today', 'calendar'],
  ['schedule', 'time'],
  ['access_time', 'time'],
  ['info', 'information-circle'],
  ['info_outline', 'information-circle-outline'],
  ['error', 'alert'],
  ['help', 'help-circle'],
  ['help_outline', 'help-circle-outline'],
  ['arrow_back', 'arrow-back'],
  ['arrow_forward', 'arrow-forward'],
  ['arrow_upward', 'arrow-up'],
  ['arrow_downward', 'arrow-down'],
  ['arrow_drop_down', 'arrow-dropdown'],
  ['arrow_drop_up', 'arrow-dropup'],
  ['chevron_left', 'arrow-back'],
  ['chevron_right', 'arrow-forward'],
  ['expand_more', 'arrow-dropdown'],
  ['expand_less', 'arrow-dropup'],
  ['file_download', 'download'],
  ['file_upload', 'cloud-upload'],
  ['cloud_upload', 'cloud-upload'],
  ['photo_camera', 'camera'],
  ['photo', 'image'],
  ['attach_file', 'attach'],
  ['chat', 'chatbubbles'],
  ['message', 'text'],
  ['play_arrow', 'play'],
  ['skip_next', 'skip-forward'],
  ['skip_previous', 'skip-backward'],
  ['volume_up', 'volume-high'],
  ['volume_off', 'volume-off'],
  ['visibility', 'eye'],
  ['visibility_off', 'eye-off'],
  ['lock_open', 'unlock'],
  ['exit_to_app', 'exit'],
  ['credit_card', 'card'],
  ['local_shipping', 'bicycle'],
  ['local_pizza', 'pizza'],
  ['restaurant_menu', 'restaurant'],
  ['thumb_up', 'thumbs-up'],
  ['thumb_down', 'thumbs-down'],
  ['people', 'people'],
  ['group', 'people'],
  ['person_add', 'person-add'],
  ['format_list_bulleted', 'list'],
  ['sort', 'funnel'],
  ['filter_list', 'funnel'],
  ['view_list', 'list'],
  ['view_module', 'grid'],
])

export function showIcon(client: Client, node: HTMLElement, icon: unknown, words?: string): void {
  const name = plainText(icon ?? '')
  setIcon(client, node, NAMES.get(name) ?? name.replaceAll('_', '-'), words)
  node.hidden = name === ''
}

const common = {
  cmdKey: setCommandKey,
  tag: () => undefined,
  icon(button: IconButton, icon: unknown) {
    if (!button.icon.isConnected) button.domObj.append(button.icon)
    showIcon(button.client, button.icon, icon, 'mdl-icon')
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
  readonly icon = create('ion-icon')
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
