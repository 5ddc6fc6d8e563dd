// A page of the app: bars at the top and the bottom, and between them content that scrolls. The style sheet lays them
// out.

import { mobileWidgets } from '../../../common/widgetTable'
import { declareProperties } from '../../widget'
import type { ElementDescription, PropertyTable, TreeNode } from '../../widget'
import { Container } from '../base/container'
import { placeInOrder } from '../kit/order'
import { rowNode, rowProperties } from '../kit/tableWidgets'

const properties = declareProperties(rowProperties(mobileWidgets.IonPage))

/** The event of a bar that comes to the top of a page. Tabs around the page stand below it. */
export const HEADER_CAME = 'header-came'
/** The event of a stack of pages that turns to another one, which may have other bars. */
export const PAGE_TURNS = 'page-turns'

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
    if (node.matches('ion-header')) node.dispatchEvent(new Event(HEADER_CAME, { bubbles: true }))
  }

  override onPositionChildObject(position: number): void {
    placeInOrder(this, position)
  }

  override get keepsLayout(): boolean {
    return true
  }
}
