// Icons of the kit's own font, by their names.

import { plainText } from '../../../common/texts'
import { declareProperties, Element } from '../../widget'
import type { PropertyTable } from '../../widget'
import { create } from '../kit/create'

/** Texts with a blank are class words of another set of icons. `words`: the icon's own class words. */
export function showIcon(node: HTMLElement, icon: string, words = ''): void {
  const name = icon.replace(/^(glyphicon )?glyphicon-/, '')
  const drawn = name === '' || name.includes(' ') ? name : `glyphicon glyphicon-${name}`
  // The button or the text beside the icon says what it means.
  node.ariaHidden = 'true'
  node.className = `${words} ${drawn}`.trim()
}

export function createIcon(icon: string): HTMLElement {
  const node = create('span')
  showIcon(node, icon)
  return node
}

const properties = declareProperties<BSIcon>({
  icon(element, icon: unknown) {
    const name = plainText(icon ?? '')
    element.domObj.replaceChildren(...(name ? [createIcon(name)] : []))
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
