// A menu, which the button beside it or the link around it opens, and its items.

import { nextTurn } from '../../../common/turns'
import { bootstrapWidgets } from '../../../common/widgets/bootstrap'
import { declareProperties } from '../../widget'
import type { ElementDescription, PropertyTable } from '../../widget'
import { likeMenu } from '../kit/dropDown'
import { ListLink, linkProperties } from '../kit/links'
import type { Beside } from '../kit/placement'
import { fromRow } from '../kit/tableWidgets'
import { BSButton } from './button'

/**
 * Links a menu to a button among its parent's elements and tells that button where the menu opens.
 * After building, the menu waits a turn, picks the button, and hands it the menu's node with a
 * function for the place. Closing first tells the button that it opens nothing, then goes on in
 * the base class. The items are list links whose `type` decides their tag, role and classes.
 */
export class BSDDMenu extends fromRow(bootstrapWidgets.BSDDMenu) {
  private button: BSButton | undefined

  protected override createNode(description: ElementDescription): HTMLElement {
    const node = super.createNode(description)
    likeMenu(node)
    return node
  }

  override build(description: ElementDescription): void {
    super.build(description)
    // The button may come after its menu.
    nextTurn(() => {
      const siblings = this.parent.elements ?? []
      const at = siblings.indexOf(this)
      // The menu can have left its parent before this turn comes. Without the check, -1 would make
      // both slices count from the end of the list.
      if (at === -1) return
      // The nearest button before the menu wins, and later ones count only if none stands before.
      // With [A, B, menu, C], where A, B and C are buttons, the search order is B, A, menu, C, so
      // B is taken.
      const buttons = [...siblings.slice(0, at).toReversed(), ...siblings.slice(at)]
      this.button = buttons.find((sibling) => sibling instanceof BSButton)
      this.button?.opens(this.domObj, () => this.place())
    })
  }

  override close(firstLevel?: boolean, triggerAnimation?: boolean): void {
    this.button?.opensNothing()
    super.close(firstLevel, triggerAnimation)
  }

  place(): Beside {
    const { classList } = this.domObj
    const isUp = this.parent.domObj.classList.contains('dropup')
    return {
      side: isUp ? 'top' : 'bottom',
      align: classList.contains('dropdown-menu-right') ? 'end' : 'start',
      distance: 2,
    }
  }
}

const itemProperties = declareProperties<BSDDMenuItem>(
  {
    className: (item, words: unknown) => item.addWords(words),
    type: (item, type: unknown) => item.setType(type),
    disabled(item, isDisabled: unknown) {
      item.item.classList.toggle('disabled', isDisabled === true)
      // Headers and dividers are spans, which have no `disabled` property; for them the class
      // alone has to do.
      if (item.domObj instanceof HTMLButtonElement) item.domObj.disabled = isDisabled === true
    },
  },
  linkProperties,
)

export class BSDDMenuItem extends ListLink {
  override get properties(): PropertyTable {
    return itemProperties
  }

  protected override createNode(description: ElementDescription): HTMLElement {
    const node = super.createNode(description)
    node.role = 'menuitem'
    return node
  }

  setType(type: unknown): void {
    // Any other type, a missing one included, makes an ordinary item that can be pressed.
    const isItem = type !== 'header' && type !== 'divider'
    this.changeTag(isItem ? 'button' : 'span')
    this.domObj.role = isItem ? 'menuitem' : null
    this.item.role = type === 'divider' ? 'separator' : 'presentation'
    this.item.classList.toggle('dropdown-header', type === 'header')
    this.item.classList.toggle('divider', type === 'divider')
  }
}
