// The set's names of icons, and the icons of the app that show the same.

import { plainText } from '../../../common/texts'
import { declareProperties, Element } from '../../widget'
import type { Client, PropertyTable } from '../../widget'
import { create } from '../kit/create'
import { setIcon } from '../kit/icons'

/** Icons that both know by the same name aren't listed. */
const NAMES: ReadonlyMap<string, string> = new Map([
  ['asterisk', 'medical'],
  ['plus', 'add'],
  ['minus', 'remove'],
  ['pencil', 'create'],
  ['glass', 'wine'],
  ['music', 'musical-note'],
  ['envelope', 'mail'],
  ['star-empty', 'star-outline'],
  ['user', 'person'],
  ['ok', 'checkmark'],
  ['ok-sign', 'checkmark-circle'],
  ['ok-circle', 'checkmark-circle-outline'],
  ['remove', 'close'],
  ['remove-sign', 'close-circle'],
  ['remove-circle', 'close-circle-outline'],
  ['plus-sign', 'add-circle'],
  ['minus-sign', 'remove-circle'],
  ['warning-sign', 'warning'],
  ['exclamation-sign', 'alert'],
  ['question-sign', 'help-circle'],
  ['info-sign', 'information-circle'],
  ['zoom-in', 'search'],
  ['off', 'power'],
  ['trash', 'trash'],
  ['file', 'document'],
  ['road', 'map'],
  ['download-alt', 'download'],
  ['upload', 'cloud-upload'],
  ['inbox', 'archive'],
  ['play-circle', 'play-circle'],
  ['repeat', 'refresh'],
  ['tag', 'pricetag'],
  ['tags', 'pricetags'],
  ['picture', 'image'],
  ['map-marker', 'pin'],
  ['adjust', 'contrast'],
  ['edit', 'create'],
  ['check', 'checkbox-outline'],
  ['chevron-left', 'arrow-back'],
  ['chevron-right', 'arrow-forward'],
  ['chevron-up', 'arrow-dropup'],
  ['chevron-down', 'arrow-dropdown'],
  ['arrow-left', 'arrow-round-back'],
  ['arrow-right', 'arrow-round-forward'],
  ['arrow-up', 'arrow-round-up'],
  ['arrow-down', 'arrow-round-down'],
  ['share-alt', 'share-alt'],
  ['resize-full', 'expand'],
  ['resize-small', 'contract'],
  ['eye-open', 'eye'],
  ['eye-close', 'eye-off'],
  ['shopping-cart', 'cart'],
  ['comment', 'text'],
  ['hdd', 'save'],
  ['bell', 'notifications'],
  ['certificate', 'ribbon'],
  ['thumbs-up', 'thumbs-up'],
  ['wrench', 'build'],
  ['tasks', 'options'],
  ['filter', 'funnel'],
  ['fullscreen', 'expand'],
  ['dashboard', 'speedometer'],
  ['paperclip', 'attach'],
  ['phone', 'phone-portrait'],
  ['earphone', 'call'],
  ['usd', 'cash'],
  ['credit-card', 'card'],
  ['cutlery', 'restaurant'],
  ['log-in', 'log-in'],
  ['cog', 'settings'],
  ['menu-hamburger', 'menu'],
  ['option-vertical', 'more'],
  ['option-horizontal', 'more'],
  ['facetime-video', 'videocam'],
  ['scissors', 'cut'],
  ['volume-up', 'volume-high'],
  ['volume-down', 'volume-low'],
])

/** Texts with a blank are class words of another set of icons. */
export function showIcon(client: Client, node: HTMLElement, icon: string, words = ''): void {
  const name = icon.replace(/^(glyphicon )?glyphicon-/, '')
  setIcon(client, node, NAMES.get(name) ?? name, words)
}

export const createIcon = (client: Client, icon: string, words?: string): HTMLElement => {
  const node = create('ion-icon')
  showIcon(client, node, icon, words)
  return node
}

const properties = declareProperties<BSIcon>({
  icon(element, icon: unknown) {
    const name = plainText(icon ?? '')
    element.domObj.replaceChildren(...(name ? [createIcon(element.client, name)] : []))
  },
})

export class BSIcon extends Element {
  override get properties(): PropertyTable {
    return properties
  }

  protected override createNode(): HTMLElement {
    return create('span')
  }
}
