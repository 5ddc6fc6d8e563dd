// Contains the side menu and the page. On wide screens both are shown side by side.

import { mobileWidgets } from '../../../common/widgetTable'
import { plainText } from '../../../common/texts'
import { declareCommands, declareProperties } from '../../widget'
import type { PropertyTable, TreeNode } from '../../widget'
import { Container, containerCommands } from '../base/container'
import { create } from '../kit/create'
import { rowProperties } from '../kit/tableWidgets'
import { IonMenu } from './menu'

/** From these widths in pixels on, the menu stands beside the page. */
const WIDTHS: ReadonlyMap<string, number> = new Map([
  ['xs', 0],
  ['sm', 576],
  ['md', 768],
  ['lg', 992],
  ['xl', 1200],
  ['never', Infinity],
])

const commands = declareCommands<IonSplitPane>(['isExposed'], containerCommands)

const properties = declareProperties<IonSplitPane>({
  ...rowProperties(mobileWidgets.IonSplitPane),
  // A name, or a number of pixels, that setMinWidth turns into the width to compare with.
  when: (pane, when: unknown) => pane.setMinWidth(when),
  // A width of 250 becomes "250px". Null, 0 and an empty text remove the property, so the style
  // sheet's own width applies again.
  sidePaneMaxWidth: (pane, width: unknown) =>
    pane.domObj.style.setProperty('--side-width', width ? `${Number(width)}px` : null),
  // Calls expose directly, so a state that the app sets itself is not sent back as an event. It
  // lasts until a check finds that the width asks for the other one.
  exposed: (pane, isExposed: unknown) => pane.expose(isExposed === true),
})

export class IonSplitPane extends Container {
  /**
   * Stays undefined until the first decision, which lets expose tell the start from a later
   * change.
   */
  exposed: boolean | undefined
  private minWidth = WIDTHS.get('md')!
  /**
   * The observer also reports once when it begins to observe, so the first check needs no resize.
   */
  private readonly sizes = new ResizeObserver(() => this.check())

  override get commands(): ReadonlySet<string> {
    return commands
  }

  override get properties(): PropertyTable {
    return properties
  }

  protected override createNode(): HTMLElement {
    // The width of the whole client decides, not that of the pane, so its root is what is
    // observed.
    this.sizes.observe(this.client.root)
    return create('ion-split-pane')
  }

  protected override get ownEvents(): readonly string[] {
    return [...super.ownEvents, 'onChange']
  }

  override appendChildObject(child: TreeNode, node: HTMLElement): void {
    super.appendChildObject(child, node)
    // A new child can change which one is first, so the classes of all children are set anew.
    this.onPositionChildObject()
  }

  /** The first one stands at the side. */
  override onPositionChildObject(): void {
    for (const node of this.domObj.children) {
      const isFirst = !node.previousElementSibling
      node.classList.toggle('split-pane-side', isFirst)
      node.classList.toggle('split-pane-main', !isFirst)
    }
  }

  override close(firstLevel?: boolean, triggerAnimation?: boolean): void {
    // The observer watches the client's root, not the pane's own node, so it has to be ended here
    // or checks would go on after closing.
    this.sizes.disconnect()
    super.close(firstLevel, triggerAnimation)
  }

  /** `when`: a name from the table above, or pixels. Anything else changes nothing. */
  setMinWidth(when: unknown): void {
    // 'lg' gives 992 from the table and '800px' gives 800 by parsing. The ?? keeps the 0 of 'xs',
    // which || would throw away.
    const width = WIDTHS.get(plainText(when ?? '')) ?? Number.parseInt(plainText(when || ''), 10)
    if (Number.isNaN(width)) return
    this.minWidth = width
    if (this.elements) this.check()
  }

  isExposed(cbId: unknown): void {
    // Checks first, so the answer fits the present width even if the observer hasn't reported yet.
    // A change event may therefore precede the result.
    this.check()
    this.sendResult(this.exposed, cbId)
  }

  expose(isExposed: boolean): void {
    if (this.exposed === isExposed) return
    // Has to be read before the next line overwrites the undefined that marks the start.
    const isFirst = this.exposed === undefined
    this.exposed = isExposed
    this.domObj.classList.toggle('split-pane-visible', isExposed)
    const [side] = this.elements ?? []
    // At the start a menu over the page needs no change.
    if (side instanceof IonMenu && (isExposed || !isFirst)) side.standBeside(isExposed)
  }

  private check(): void {
    const isExposed = this.client.root.clientWidth > this.minWidth
    // Resizing that doesn't cross the limit ends here, so events go out just when the state flips.
    if (isExposed === this.exposed) return
    this.expose(isExposed)
    this.client.mainFrame.sendEvents([
      this.changeEvent('exposed', isExposed),
      ...this.eventIfAsked('onChange'),
    ])
  }
}
