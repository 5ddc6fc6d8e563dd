// A bar with a title and groups of buttons.

import { mobileWidgets } from '../../../common/widgetTable'
import type { WidgetRow } from '../../../common/widgetTable'
import { declareProperties } from '../../widget'
import type { ElementDescription, PropertyTable, TreeNode } from '../../widget'
import { Container } from '../base/container'
import { placeInOrder, siblingsBefore } from '../kit/order'
import { rowNode, rowProperties } from '../kit/tableWidgets'

const properties = declareProperties(rowProperties(mobileWidgets.IonToolbar))

export class IonToolbar extends Container {
  protected readonly content = document.createElement('div')
  /** Buttons that stand at the end only because they come after the content. */
  private readonly atEnd = new WeakSet<HTMLElement>()

  protected get row(): WidgetRow {
    return mobileWidgets.IonToolbar
  }

  override get properties(): PropertyTable {
    return properties
  }

  override get textNode(): HTMLElement {
    return this.content
  }

  protected override createNode(description: ElementDescription): HTMLElement {
    const node = rowNode(this.row, description)
    const background = document.createElement('div')
    background.className = 'toolbar-background'
    this.content.className = 'toolbar-content'
    node.append(background, this.content)
    return node
  }

  /** Buttons stand beside the content. Those after it are placed at the end of the bar. */
  override appendChildObject(child: TreeNode, node: HTMLElement): void {
    // Whatever goes into the content counts in isAfterContent, so it decides the side of the
    // buttons that follow.
    if (node.tagName !== 'ION-BUTTONS') {
      this.content.append(node)
      return
    }
    const isAfter = this.isAfterContent(child)
    // Buttons that bring their own `end` are not noted here, so they keep it wherever they stand.
    if (isAfter && !node.hasAttribute('end')) this.atEnd.add(node)
    // `delete` is reached only for buttons before the content. It is true if the bar itself had
    // set `end`, which is then taken away. With buttons A, a title and buttons B, only B gets
    // `end`; if B later comes before the title, it loses it again.
    if (isAfter || this.atEnd.delete(node)) node.toggleAttribute('end', isAfter)
    this.domObj.append(node)
  }

  override onPositionChildObject(position: number): void {
    // The test finds buttons whose mark no longer fits their place: those after the content
    // without `end`, and those before it that still have `end` from this bar.
    placeInOrder(
      this,
      position,
      (child, node) =>
        node.tagName === 'ION-BUTTONS' &&
        (this.isAfterContent(child) ? !node.hasAttribute('end') : this.atEnd.has(node)),
    )
  }

  /**
   * Asks for an earlier sibling whose node lies in the content. Other buttons don't count, so in a
   * bar with nothing but buttons this is false for each of them.
   */
  private isAfterContent(child: TreeNode): boolean {
    return siblingsBefore(this, child).some(({ domObj }) => this.content.contains(domObj))
  }
}
