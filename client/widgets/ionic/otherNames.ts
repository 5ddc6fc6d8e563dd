// The menu behind a row. It is the mobile widget with other names for its properties.

import type { Client, PropertySet } from '../../widget'
import type { IonAutoComplete } from './autoComplete'
import { asCombo } from './comboBox'
import { IonSwipe } from './swipe'
import { readOptions } from './swipeOptions'

class SwipeMenu extends IonSwipe {
  /** As the application side knows it. */
  private isOpen = false

  override updateElement({ swipeMenuOpen, default: label, ...props }: PropertySet): void {
    super.updateElement(props)
    if (label) {
      const options = props.commands ? readOptions(props.commands) : this.options
      // A full slide takes the option with this word.
      const marked = (style: unknown): string => (typeof style === 'string' ? `${style} default` : 'default')
      this.setOptions(
        options.map((one) => (one.label === label ? { ...one, style: marked(one.style) } : one)),
      )
    }
    if (swipeMenuOpen === undefined) return
    this.isOpen = swipeMenuOpen === true
    this.show(this.isOpen)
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
  // The page has the field already. Importing its class here would cut the page's scripts into smaller ones.
  const Field = widgets.get('IonAutoComplete') as typeof IonAutoComplete | undefined
  if (Field) widgets.register('Autocomplete', asCombo(Field))
}
