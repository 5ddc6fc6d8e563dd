// An icon that stands by itself.

import { mobileWidgets } from '../../../common/widgetTable'
import { plainText } from '../../../common/texts'
import { declareProperties } from '../../widget'
import type { PropertySet, PropertyTable } from '../../widget'
import { Container } from '../base/container'
import { setWords } from '../kit/classWords'
import { create } from '../kit/create'
import { drawIcon } from '../kit/icons'
import { rowProperties } from '../kit/tableWidgets'

/**
 * Shows an icon whose name and state come as properties. The setters for these two only store
 * them, and updateElement then draws once for the whole update. A title takes effect at once and
 * decides whether screen readers hear of the icon.
 */
const properties = declareProperties<IonIcon>({
  ...rowProperties(mobileWidgets.IonIcon),
  icon: (icon, name: unknown) => (icon.icon = plainText(name ?? '')),
  // Only false itself makes the icon inactive; null and 0 leave it active.
  active: (icon, isActive: unknown) => (icon.isActive = isActive !== false),
  title: (icon, title: unknown) => icon.setTitle(plainText(title ?? '')),
})

export class IonIcon extends Container {
  icon = ''
  isActive = true

  override get properties(): PropertyTable {
    return properties
  }

  protected override createNode(): HTMLElement {
    const node = create('ion-icon')
    node.setAttribute('aria-hidden', 'true')
    return node
  }

  override updateElement(props: PropertySet): void {
    // Kept from before the update to see whether it changed the picture. An update of the title
    // alone draws nothing.
    const { icon, isActive } = this
    super.updateElement(props)
    if (this.icon === icon && this.isActive === isActive) return
    setWords(this, 'widget', drawIcon(this.client, this.domObj, this.icon, !this.isActive))
  }

  /** An icon without a title only repeats the text beside it. */
  setTitle(title: string): void {
    this.domObj.title = title
    if (title) this.domObj.removeAttribute('aria-hidden')
    else this.domObj.setAttribute('aria-hidden', 'true')
    // Null takes the role away again with the title.
    this.domObj.role = title ? 'img' : null
  }
}
