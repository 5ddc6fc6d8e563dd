// A list that opens beside an element, and its rows.

import { plainText } from '../../../common/texts'
import { panelWidgets } from '../../../common/widgets/panels'
import { declareCommands, declareProperties, Element } from '../../widget'
import type { PropertySet, PropertyTable, TreeNode } from '../../widget'
import { Container, containerCommands } from '../base/container'
import { create } from '../kit/create'
import { likeMenu, openBeside } from '../kit/dropDown'
import { pictureFor } from '../kit/pictureText'
import { rowProperties } from '../kit/tableWidgets'
import { takenProperties } from '../kit/takenProperties'

const commands = declareCommands<MenuList>(['show', 'hide'], containerCommands)
const listProperties = declareProperties<MenuList>({
  ...rowProperties(panelWidgets.MenuList),
  // Anything but `true` hides the arrow, `null` included. `show` reads this same `hidden` to
  // choose the distance, so no second flag has to be kept in step.
  whisker: ({ arrow }, isShown: unknown) => (arrow.hidden = isShown !== true),
})

/** Its height, in pixels. */
const ARROW = 8

export class MenuList extends Container {
  readonly arrow = create('div', 'menu-list__arrow')
  private readonly rows = create('div', 'menu-list__rows')

  override get commands(): ReadonlySet<string> {
    return commands
  }

  override get properties(): PropertyTable {
    return listProperties
  }

  protected override createNode(): HTMLElement {
    // A list that never gets a `whisker` opens without an arrow.
    this.arrow.hidden = true
    const node = create('div', 'menu-list', this.arrow, this.rows)
    // With `auto` the browser itself closes the list on Escape or a click elsewhere.
    node.popover = 'auto'
    likeMenu(node)
    return node
  }

  /**
   * Rows get a box of their own, so the arrow stays a direct child of the popover, ahead of them.
   */
  override appendChildObject(_child: TreeNode, node: HTMLElement): void {
    this.rows.append(node)
  }

  show(elementId: string): void {
    const reference = this.client.eleMap.get(elementId)
    // An id that is unknown, or belongs to something other than an `Element`, leaves the list as
    // it is.
    if (!(reference instanceof Element)) return
    const { arrow } = this
    const hasArrow = !arrow.hidden
    // With the arrow the list keeps 8 pixels away. Without it the distance is 0, and `pointer` is
    // left out altogether.
    openBeside(reference.getRootObject(), this.domObj, {
      distance: hasArrow ? ARROW : 0,
      ...(hasArrow && { pointer: arrow }),
    })
  }

  hide(): void {
    this.domObj.hidePopover()
  }
}

/** They are shown together, by `updateElement`. */
const itemProperties = declareProperties<MenuItem>(takenProperties(panelWidgets.MenuItem, () => undefined))

export class MenuItem extends Element {
  private readonly caption = create('div', 'menu-item-name')
  private readonly detail = create('div', 'menu-item-detail')
  /**
   * Everything given so far. An update may name only some properties, but the caption and its
   * highlight are drawn from three of them.
   */
  private shown: PropertySet = {}

  override get properties(): PropertyTable {
    return itemProperties
  }

  protected override createNode(): HTMLElement {
    const node = create('button', 'menu-item', create('div', 'menu-item-right', this.caption, this.detail))
    node.role = 'menuitem'
    return node
  }

  override updateElement(props: PropertySet): void {
    this.shown = { ...this.shown, ...props }
    const { caption, detail, hllen, hlpos, image } = this.shown
    // This asks the update, not the merged values, so a new caption doesn't rebuild the picture.
    // `null` gets past this check and only removes the old one.
    if (props.image !== undefined) {
      this.domObj.querySelector('.menu-item-img')?.remove()
      if (image) {
        const picture = pictureFor(this.client, plainText(image))
        picture.classList.add('menu-item-img')
        this.domObj.prepend(picture)
      }
    }
    this.showName(plainText(caption ?? ''), Number(hlpos ?? 0), Number(hllen ?? 0))
    this.detail.textContent = plainText(detail ?? '')
    super.updateElement(props)
  }

  /**
   * For '<b>Pizza' with start 3 and length 2 the parts are '<b>', a span with 'Pi', and 'zza'.
   * `replaceChildren` turns strings into text nodes, so tags in a caption show as typed. With
   * length 0 the text stays in one piece.
   */
  private showName(text: string, start: number, length: number): void {
    const marked = create('span', 'element-autocomplete-value-hl', text.slice(start, start + length))
    const parts = length > 0 ? [text.slice(0, start), marked, text.slice(start + length)] : [text]
    this.caption.replaceChildren(...parts)
  }
}
