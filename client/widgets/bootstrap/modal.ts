// A box over the page. When the user leaves it, a screen that has nothing else closes.

import { bootstrapWidgets } from '../../../common/widgets/bootstrap'
import { declareProperties, View } from '../../widget'
import type { ElementDescription, PropertyTable } from '../../widget'
import { create } from '../kit/create'
import { ownWords } from '../kit/ownWords'
import { boxProperties, ScreenBox } from '../kit/screenBox'
import { rowProperties } from '../kit/tableWidgets'

/**
 * Builds a modal from three nested nodes: the content in a dialog, and the dialog in the frame of
 * the base class. They are joined just before the base class shows the box. The close button and
 * the base class's own ways out meet in `leave`, which can also ask for the closing of the whole
 * view.
 */
const properties = declareProperties<BSModal>(
  {
    ...rowProperties(bootstrapWidgets.BSModal),
    width(modal, size: unknown) {
      // The whole class is written anew, so a former size goes away: 'lg' gives "modal-dialog
      // modal-lg", and a value that is no text gives "modal-dialog".
      modal.dialog.className = `modal-dialog${typeof size === 'string' ? ` modal-${size}` : ''}`
    },
    closeButton: (modal, isShown: unknown) => modal.showCloseButton(isShown === true),
  },
  boxProperties,
)

export class BSModal extends ScreenBox {
  readonly dialog = create('div', 'modal-dialog')
  private readonly closeButton = createCloser(() => this.leave())
  private hasCloseButton = false

  override get properties(): PropertyTable {
    return properties
  }

  protected override createNode(): HTMLElement {
    return create('div', 'modal-content')
  }

  override build(description: ElementDescription): void {
    super.build(description)
    // The property may have been set before there was a header, when only the wish could be kept.
    // After the base class has built the box, the wish is carried out.
    this.showCloseButton(this.hasCloseButton)
  }

  override show(isVisible: boolean): void {
    this.dialog.append(this.domObj)
    this.frame.append(this.dialog)
    super.show(isVisible)
  }

  /** The button stands in the head of the box, once there is one. */
  showCloseButton(isShown: boolean): void {
    this.hasCloseButton = isShown
    // There is one button node, so a repeated call moves it instead of adding a second.
    if (isShown) this.domObj.querySelector('.modal-header')?.prepend(this.closeButton)
    else this.closeButton.remove()
  }

  override leave(): void {
    super.leave()
    const { client, parent } = this
    // The modal itself is the one element counted here. A view with anything else in it stays
    // open.
    if (parent instanceof View && parent.elements.length === 1)
      client.mainFrame.sendEvents([{ obj: parent.id, id: 'close', content: {} }])
  }
}

export function createCloser(onPress: () => void): HTMLElement {
  const button = create('button', 'close', '×')
  button.ariaLabel = ownWords('Chiudi')
  button.addEventListener('click', onPress)
  return button
}
