// A button. Its text can change without touching the elements inside it, such as an icon.

import type { ElementDescription, PropertySet } from '../../element/description'
import { Element } from '../../element/element'
import { declareProperties, type PropertyTable } from '../../element/properties'
import { newNode } from '../../element/nodes'
import { setCommandKey } from './commandKey'

const properties = declareProperties<Button>({ cmdKey: setCommandKey, tag: () => undefined })

export class Button extends Element {
  protected override createNode(description: ElementDescription): HTMLElement {
    const { tag } = description
    const node = newNode(tag, 'button')
    // A button of another type would send the form around it, and so leave the page.
    if (node instanceof HTMLButtonElement) node.type = 'button'
    return node
  }

  override get properties(): PropertyTable {
    return properties
  }

  override updateElement(props: PropertySet): void {
    const { innerText } = props
    const inside = innerText === undefined ? [] : [...this.domObj.children]
    // A text takes the place of all that is inside, so it comes before a new icon.
    super.updateElement(innerText === undefined ? props : { innerText, ...props })
    this.domObj.append(...inside)
  }
}
