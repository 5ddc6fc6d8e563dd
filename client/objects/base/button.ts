// A button. Its text can change without touching the elements inside it, such as an icon.

import type { ElementDescription, PropertySet } from '../../description'
import { Element } from '../../element'
import { takeCommandKey } from './commandKey'

export class Button extends Element {
  protected override createNode(description: ElementDescription): HTMLElement {
    const { tag } = description
    delete description.tag
    const node = document.createElement(typeof tag === 'string' && tag !== '' ? tag : 'button')
    // The browser's default would send the form around the button, and with it leave the page.
    if (node instanceof HTMLButtonElement) node.type = 'button'
    return node
  }

  override updateElement(props: PropertySet): void {
    this.purgeMyProp(props)
    takeCommandKey(this, props)
    const inside = 'innerText' in props ? [...this.domObj.children] : []
    super.updateElement(props)
    this.domObj.append(...inside)
  }
}
