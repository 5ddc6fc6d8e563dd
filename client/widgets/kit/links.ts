// A button that is a link when it has an address, alone or in a list item of its own.

import { plainText } from '../../../common/texts'
import { declareProperties, Element, elementProperties } from '../../widget'
import type { ElementDescription, PropertyTable } from '../../widget'
import { setWords } from './classWords'
import { create } from './create'

export const linkProperties = declareProperties<Element>({
  href(link, address: unknown, props) {
    link.changeTag(address ? 'a' : 'button')
    elementProperties.get('href')!(link, address as never, props)
  },
})

export class LinkButton extends Element {
  override get properties(): PropertyTable {
    return linkProperties
  }

  protected override createNode({ href }: ElementDescription): HTMLElement {
    return create(href ? 'a' : 'button')
  }
}

export class ListLink extends LinkButton {
  readonly item = create('li')

  protected override createNode(description: ElementDescription): HTMLElement {
    const node = super.createNode(description)
    this.item.append(node)
    return node
  }

  /** The class words that a screen gives the link stand on its list item. */
  addWords(words: unknown): void {
    setWords(this, 'screen', plainText(words ?? ''), this.item)
  }

  override getRootObject(): HTMLElement {
    return this.item
  }
}
