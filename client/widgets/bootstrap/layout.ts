// Widgets of the grid and of groups that do more than their rows say.

import { plainText } from '../../../common/texts'
import { bootstrapWidgets } from '../../../common/widgets/bootstrap'
import { abs, declareProperties } from '../../widget'
import type { ElementDescription, PropertySet, PropertyTable } from '../../widget'
import { create } from '../kit/create'
import { fromRow, rowProperties } from '../kit/tableWidgets'

const { BSCell: cellRow, BSGroup: groupRow, BSMediaObject: mediaRow } = bootstrapWidgets
const WIDTHS = ['xs', 'sm', 'md', 'lg']

export class BSCell extends fromRow(cellRow) {
  /**
   * Kept from one update to the next, since an update may name only some of the widths.
   */
  private readonly widths = new Map<string, unknown>()

  override updateElement(props: PropertySet): void {
    super.updateElement(props)
    // Asks for the name and not for a value, so that a width that is taken back is noted, too.
    for (const name of WIDTHS) if (name in props) this.widths.set(name, props[name])
    const hasWidth = [...this.widths.values()].some(Boolean)
    // A cell without any width gets col-md-4. The second test keeps the class where md itself is
    // 4: with sm 6 alone it goes, with sm 6 and md 4 it stays.
    this.domObj.classList.toggle('col-md-4', !hasWidth || this.widths.get('md') === 4)
  }
}

/** A group of fields can have a label and a help text around it. */
export class BSGroup extends fromRow(groupRow) {
  /**
   * Set for groups of the type "input" alone; it then stands in for the node as the root, so that
   * label and help text can lie beside the group.
   */
  private around: HTMLElement | undefined

  protected override createNode(description: ElementDescription): HTMLElement {
    const node = super.createNode(description)
    if (description.type === 'input') this.around = create('div', 'field-group', node)
    else node.role = description.type === 'btn-radio' ? 'radiogroup' : 'group'
    return node
  }

  override getRootObject(): HTMLElement {
    return this.around ?? this.domObj
  }
}

/**
 * The two entries after the spread win over any of the same name in the row, and act on the
 * picture instead of the widget's own node.
 */
const mediaProperties = declareProperties<BSMediaObject>({
  ...rowProperties(mediaRow),
  src: (media, address: unknown) => media.showPicture(plainText(address ?? '')),
  alt: (media, text: unknown) => (media.picture.alt = plainText(text ?? '')),
})

export class BSMediaObject extends fromRow(mediaRow) {
  readonly picture = create('img', 'media-object')

  override get properties(): PropertyTable {
    return mediaProperties
  }

  protected override createNode(description: ElementDescription): HTMLElement {
    const node = super.createNode(description)
    node.append(this.picture)
    // An empty text marks the picture as decoration for screen readers until `alt` says more.
    this.picture.alt = ''
    return node
  }

  /**
   * Without an address the attribute goes altogether, so that no earlier picture stays.
   */
  showPicture(address: string): void {
    if (address) this.picture.src = abs(this.client, address)
    else this.picture.removeAttribute('src')
  }
}
