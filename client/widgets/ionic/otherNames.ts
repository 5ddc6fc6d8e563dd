// The menu behind a row. It is the mobile widget with other names for its properties.

import type { Client, PropertySet } from '../../widget'
import { ComboBox } from './comboBox'
import { IonSwipe } from './swipe'
import type { SwipeOption } from './swipeOptions'

class SwipeMenu extends IonSwipe {
  /** As the application side knows it. */
  private isOpen = false
  /** The label of the option that a full slide takes. */
  private default: unknown

  override updateElement({ swipeMenuOpen, default: label, ...props }: PropertySet): void {
    if (label) this.default = label
    super.updateElement(props)
    if (label) this.setOptions(this.options)
    if (swipeMenuOpen === undefined) return
    this.isOpen = swipeMenuOpen === true
    this.show(this.isOpen)
  }

  override setOptions(options: SwipeOption[]): void {
    super.setOptions(options.map((one) => ({ ...one, isDefault: one.label === this.default })))
  }

  /** One menu is open at a time. A finger that opens another one has closed it already. */
  override show(isOpen: boolean): void {
    if (isOpen)
      for (const other of this.view.getElements(SwipeMenu))
        if (other !== this && other.isOpen) other.show(false)
    super.show(isOpen)
  }

  override opened(isOpen: boolean): void {
    if (isOpen === this.isOpen) return
    this.isOpen = isOpen
    this.client.mainFrame.sendEvents([this.changeEvent('swipeMenuOpen', isOpen)])
  }

  protected override valueFor(code: unknown): unknown {
    return code
  }
}

export function registerOtherNames({ widgets }: Client): void {
  widgets.register('SwipeMenu', SwipeMenu)
  widgets.register('Autocomplete', ComboBox)
}
