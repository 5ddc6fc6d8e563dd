// The general combo box: the mobile field with pictures beside its text and looks for the rows of its list.

import { plainText } from '../../../common/texts'
import { isRecord } from '../../../common/values'
import type { ElementDescription, PropertySet } from '../../widget'
import type { ComboEntry } from '../kit/combo'
import { addStyle, create } from '../kit/create'
import { givenRecord } from '../kit/givenRecord'
import type { Option } from '../kit/optionList'
import { pictureFor } from '../kit/pictureText'
import { keepFocus } from '../kit/press'
import { IonAutoComplete } from './autoComplete'

/** With this text the application side means an empty one. */
const ALL = ' '
const BOX = 'combo-box'

export class ComboBox extends IonAutoComplete {
  /** Either of them closes the field. */
  private readonly locks = { readonly: false, disabled: false }
  private readonly box = create('div', BOX)
  private rowClass = ''
  private rowStyle: Record<string, unknown> | undefined
  /** What the application side finds rows for, while the list is open. */
  private search: string | undefined

  protected override createNode(): HTMLElement {
    const node = super.createNode()
    node.replaceWith(this.box)
    this.box.append(node)
    return node
  }

  override build(description: ElementDescription): void {
    super.build({ openOnFocus: true, takesTyped: true, ...description })
  }

  override updateElement(given: PropertySet): void {
    this.purgeMyProp(given)
    const { canFilter, readonly, disabled, filter, rowClass, rowStyle, rightImage, ...props } = given
    if (readonly !== undefined) this.locks.readonly = readonly === true
    if (disabled !== undefined) this.locks.disabled = disabled === true
    if (rowClass !== undefined) this.rowClass = plainText(rowClass ?? '')
    if (rowStyle !== undefined) this.rowStyle = givenRecord(rowStyle)
    if (rightImage !== undefined) this.showRight(plainText(rightImage ?? ''))
    super.updateElement({
      ...props,
      ...(canFilter !== undefined && { noFilter: canFilter === false }),
      disabled: this.locks.readonly || this.locks.disabled,
    })
    if (filter === null) this.hide()
    else if (filter) this.offer(filter === ALL ? '' : plainText(filter))
  }

  protected override ask(filter: string): void {
    this.search = filter
    super.ask(filter)
  }

  /** The application side shows all its rows again: other elements may show them, too, and the next value is one of them. */
  protected override hide(): void {
    super.hide()
    const { search } = this
    if (search === undefined) return
    this.search = undefined
    const end = this.changeEvent('filter', null)
    this.client.mainFrame.sendEvents(search === ALL ? [end] : [end, { obj: this.id, id: 'onFilter' }])
  }

  /** The application side opens the list for a text. */
  private offer(text: string): void {
    this.showText(text)
    this.openCombo(text)
  }

  protected override decorate(row: HTMLElement, { n, src }: ComboEntry): void {
    // The mobile field knows fewer kinds of pictures.
    if (src) row.querySelector('ion-avatar')?.replaceChildren(pictureFor(this.client, src))
    addStyle(row, this.rowClass)
    if (isRecord(this.rowStyle)) Object.assign(row.style, this.rowStyle)
    const { typed = '' } = this
    const at = n.toLowerCase().indexOf(typed.toLowerCase())
    if (typed === '' || at < 0) return
    const end = at + typed.length
    const marked = create('mark', 'element-autocomplete-value-hl', n.slice(at, end))
    row.querySelector('ion-label')?.firstChild?.replaceWith(n.slice(0, at), marked, n.slice(end))
  }

  protected override onValue(known: Option | undefined): void {
    this.domObj.previousSibling?.remove()
    if (known?.src) this.domObj.before(pictureFor(this.client, known.src))
    this.box.title = known?.d ?? ''
    this.box.className = BOX
    this.box.style.cssText = ''
    addStyle(this.box, known?.s)
  }

  private showRight(image: string): void {
    this.domObj.nextSibling?.remove()
    if (!image) return
    const picture = create('span', '', pictureFor(this.client, image))
    keepFocus(picture)
    picture.addEventListener('click', (event) => {
      event.stopPropagation()
      this.sendEvent('onClick', this.saveEvent(event))
    })
    this.domObj.after(picture)
  }
}
