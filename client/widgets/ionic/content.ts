// The part of a page that scrolls, between its bars.

import { mobileWidgets } from '../../../common/widgetTable'
import { declareCommands, declareProperties } from '../../widget'
import type { ElementDescription, PropertyTable, TreeNode } from '../../widget'
import { Container, containerCommands } from '../base/container'
import { setScrollDuration } from '../base/containerLayout'
import { rowNode, rowProperties } from '../kit/tableWidgets'

const properties = declareProperties<IonContent>({
  ...rowProperties(mobileWidgets.IonContent),
  // The duration is set first, so that it is in place when the scroll to `top` begins.
  scrollTop: (content, top: number, { scrollDuration }) => {
    setScrollDuration(content, scrollDuration)
    content.scrolling.to(content.scrollArea, top)
  },
})

const commands = declareCommands<IonContent>(['positionContent'], containerCommands)

export class IonContent extends Container {
  /**
   * The field is filled with the instance. So `createNode` must not run from a base constructor,
   * where it would still be undefined.
   */
  readonly scrollArea = document.createElement('scroll-content')
  override scrollPause = 200

  override get properties(): PropertyTable {
    return properties
  }

  override get commands(): ReadonlySet<string> {
    return commands
  }

  protected override createNode(description: ElementDescription): HTMLElement {
    const node = rowNode(mobileWidgets.IonContent, description)
    node.append(this.scrollArea)
    return node
  }

  /**
   * Children go into the scrolling part. The element's own node is the row around it, and a child
   * placed there would not scroll along.
   */
  override appendChildObject(_child: TreeNode, node: HTMLElement): void {
    this.scrollArea.append(node)
  }

  positionContent(): void {
    // The style sheet has done so already.
  }

  /**
   * This and `textNode` give the same inner node that takes the children, so scrolling and text
   * meet the content and not the row around it.
   */
  override get scroller(): HTMLElement {
    return this.scrollArea
  }

  override get textNode(): HTMLElement {
    return this.scrollArea
  }
}
