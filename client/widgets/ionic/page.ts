// A page of the app: bars at the top and the bottom, and between them content that scrolls. The style sheet lays them
// out.

import { mobileWidgets } from '../../../common/widgetTable'
import { declareProperties } from '../../widget'
import type { ElementDescription, PropertyTable, TreeNode } from '../../widget'
import { Container } from '../base/container'
import { placeInOrder } from '../kit/order'
import { rowNode, rowProperties } from '../kit/tableWidgets'

const properties = declareProperties(rowProperties(mobileWidgets.IonPage))

export class IonPage extends Container {
  /** The node that moves when pages change. */
  private readonly frame = document.createElement('ion-nav')

  override get properties(): PropertyTable {
    return properties
  }

  protected override createNode(description: ElementDescription): HTMLElement {
    const node = rowNode(mobileWidgets.IonPage, description)
    if (!this.client.mainFrame.device.isMobile) this.frame.className = 'has-scrollbar'
    this.frame.append(node)
    return node
  }

  override getRootObject(): HTMLElement {
    return this.frame
  }

  /** Keys and screen readers come to the bar at the bottom last, wherever its design stands. */
  override appendChildObject(child: TreeNode, node: HTMLElement): void {
    const footer = this.domObj.querySelector(':scope > ion-footer')
    if (footer && !node.matches('ion-footer')) footer.before(node)
    else super.appendChildObject(child, node)
  }

  override onPositionChildObject(position: number): void {
    placeInOrder(this, position)
  }

  override get keepsLayout(): boolean {
    return true
  }
}
