// A button. It can be chosen, alone or as one of a group, and it can open a menu.

import { plainText } from '../../../common/texts'
import { bootstrapWidgets } from '../../../common/widgets/bootstrap'
import { declareProperties } from '../../widget'
import type { ElementDescription, PropertySet, PropertyTable } from '../../widget'
import { Button } from '../base/button'
import { setCommandKey } from '../base/commandKey'
import { create } from '../kit/create'
import { openedBy } from '../kit/dropDown'
import type { Beside } from '../kit/placement'
import { rowProperties } from '../kit/tableWidgets'
import { showIcon } from './icons'

/**
 * A button is made in one of two shapes. In a parent marked btn-radio or btn-check it is a label
 * around an input, whose change event leads to report; elsewhere the click handler does the
 * toggling. Both ways, like the active setter, go through choose, which writes isChosen and what
 * is seen of it. The menu has its own path: opens stores it, and showMenuButton ties it to the
 * button or the split arrow again when the contents change.
 */
const properties = declareProperties<BSButton>({
  ...rowProperties(bootstrapWidgets.BSButton),
  tag: () => undefined,
  cmdKey: setCommandKey,
  active: (button, isActive: unknown) => button.choose(isActive === true),
  toggleable(button, isToggleable: unknown) {
    button.isToggleable = isToggleable === true
    // The state stays the same, but aria-pressed is there only on a toggleable button.
    button.choose(button.isChosen)
  },
  split(button, isSplit: unknown) {
    button.isSplit = isSplit === true
    button.showMenuButton()
  },
  icon(button, icon: unknown) {
    const name = plainText(icon ?? '')
    if (name) button.domObj.append(button.icon)
    else button.icon.remove()
    showIcon(button.icon, name)
    button.showMenuButton()
  },
  label(button, text: unknown) {
    if (!button.label.isConnected) button.domObj.append(button.label)
    button.label.textContent = plainText(text ?? '')
    button.showMenuButton()
  },
})

export class BSButton extends Button {
  readonly label = create('span')
  readonly icon = create('span')
  isToggleable = false
  isSplit = false
  isChosen = false
  /** The browser's own field for a button in a group of which some can be chosen. */
  private choice: HTMLInputElement | undefined
  private menu: { readonly node: HTMLElement; readonly place: () => Beside } | undefined
  private readonly caret = create('span', 'caret')
  private arrow: HTMLElement | undefined
  private stopMenu: (() => void) | undefined

  override get properties(): PropertyTable {
    return properties
  }

  protected override createNode(description: ElementDescription): HTMLElement {
    const group = this.parent.domObj
    const isRadio = group.matches('.btn-radio')
    const node = isRadio || group.matches('.btn-check') ? create('label') : super.createNode(description)
    node.className = bootstrapWidgets.BSButton.words
    if (node instanceof HTMLLabelElement) {
      this.choice = create('input')
      // The parent's id as the shared name lets the browser keep one radio of the group checked at
      // a time.
      Object.assign(this.choice, { type: isRadio ? 'radio' : 'checkbox', name: this.parent.id })
      this.choice.addEventListener('change', () => this.report())
      node.append(this.choice)
    } else
      node.addEventListener('click', () => {
        if (!this.isToggleable) return
        this.choose(!this.isChosen)
        this.client.mainFrame.sendEvents([this.changeEvent('active', this.isChosen)])
      })
    return node
  }

  override build(description: ElementDescription): void {
    super.build(description)
    // The field inside takes the focus.
    if (this.choice) this.domObj.removeAttribute('tabindex')
  }

  override updateElement(props: PropertySet): void {
    super.updateElement(props)
    if ('innerText' in props) this.showMenuButton()
    this.dressArrow()
  }

  /** In a group the field inside takes the taps. */
  override setOther(name: string, value: unknown, props: PropertySet): void {
    super.setOther(name, value, props)
    if (name !== 'disabled' || !this.choice) return
    // A label can't be disabled itself, so the field is, and the class shows it.
    this.choice.disabled = value === true
    this.domObj.classList.toggle('disabled', value === true)
  }

  choose(isChosen: boolean): void {
    this.isChosen = isChosen
    this.domObj.classList.toggle('active', isChosen)
    // Setting checked from code fires no change event, so this doesn't lead back into report.
    if (this.choice) this.choice.checked = isChosen
    else this.domObj.ariaPressed = this.isToggleable ? String(isChosen) : null
  }

  /** The button opens this menu. */
  opens(node: HTMLElement, place: () => Beside): void {
    this.menu = { node, place }
    this.showMenuButton()
  }

  /** The menu has left the page. */
  opensNothing(): void {
    this.stopMenu?.()
    this.menu = undefined
    this.caret.remove()
    this.arrow?.remove()
    this.arrow = undefined
  }

  /**
   * Can run again after each change: it ends the former binding, adds or removes the arrow, and
   * binds anew. When split goes from true to false, the arrow is removed, the caret moves back
   * into the button, and the button opens the menu.
   */
  showMenuButton(): void {
    if (!this.menu) return
    const { arrow, caret, domObj, isSplit, menu } = this
    this.stopMenu?.()
    if (isSplit && !arrow) {
      this.arrow = create('button')
      this.arrow.ariaLabel = 'Menu'
      domObj.after(this.arrow)
      this.dressArrow()
    } else if (!isSplit) {
      arrow?.remove()
      this.arrow = undefined
    }
    // Read from the field, since the local arrow still holds the value from before the lines
    // above.
    const opener = this.arrow ?? domObj
    opener.append(caret)
    this.stopMenu = openedBy(opener, menu.node, menu.place)
  }

  override close(firstLevel?: boolean, triggerAnimation?: boolean): void {
    // The arrow stands beside the button's node, not in it, so it must be removed on its own.
    this.arrow?.remove()
    super.close(firstLevel, triggerAnimation)
  }

  /** The arrow beside the button looks like it, and is hidden with it. */
  private dressArrow(): void {
    if (!this.arrow) return
    this.arrow.className = `${this.domObj.className} dropdown-toggle`
    this.arrow.style.display = this.visible === false ? 'none' : ''
  }

  /** When one of several is chosen, the others aren't any more. */
  private report(): void {
    const group = 'elements' in this.parent ? (this.parent.elements ?? []) : []
    // The browser fires change on the radio that gets chosen, not on the one that loses its
    // choice, so each field is compared with isChosen. With A chosen and B tapped, A has checked
    // false against true and B true against false; both are updated and go out in one batch.
    const changed = group.filter(
      (button) => button instanceof BSButton && button.choice && button.choice.checked !== button.isChosen,
    ) as BSButton[]
    for (const button of changed) button.choose(button.choice!.checked)
    this.client.mainFrame.sendEvents(changed.map((button) => button.changeEvent('active', button.isChosen)))
  }
}
