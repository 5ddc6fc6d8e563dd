// Panels that open and close, messages that can be put away, and a bar that shows how far something is.

import { bootstrapWidgets } from '../../../common/widgets/bootstrap'
import { declareProperties } from '../../widget'
import type { ElementDescription, InsertEntry, PropertySet, PropertyTable, TreeNode } from '../../widget'
import { create } from '../kit/create'
import { likeButton } from '../kit/likeButton'
import { fromRow, rowNode, rowProperties } from '../kit/tableWidgets'
import { textTag } from '../kit/textTag'
import { createCloser } from './modal'

/**
 * Each widget pairs a table of property setters with a class made by fromRow, and its properties
 * getter hands that table out. Values that arrive end as classes, ARIA attributes, widths or text
 * on the widget's nodes. Taps on a panel's heading or an alert's closer go the other way: the
 * widget first changes itself, then sends the change through client.mainFrame, so the event
 * carries the new state.
 */
const panelProperties = declareProperties<BSPanel>({
  ...rowProperties(bootstrapWidgets.BSPanel),
  collapsible: (panel, isCollapsible: unknown) => panel.collapse({ isCollapsible: isCollapsible === true }),
  collapsed: (panel, isCollapsed: unknown) => panel.collapse({ isCollapsed: isCollapsed === true }),
})

export class BSPanel extends fromRow(bootstrapWidgets.BSPanel) {
  private isCollapsible = false
  private isCollapsed = false
  private toggler: HTMLElement | undefined

  override get properties(): PropertyTable {
    return panelProperties
  }

  override build(description: ElementDescription): void {
    super.build(description)
    this.collapse({})
  }

  /** The heading may come later, too. */
  override insertBefore(entry: InsertEntry): TreeNode | undefined {
    const child = super.insertBefore(entry)
    this.collapse({})
    return child
  }

  /**
   * Merges the given part into the fields and redraws from the whole state, so an empty change
   * only redraws. A panel without a heading or footer keeps its state and gets the marks once such
   * a child is inserted.
   */
  collapse(change: { isCollapsible?: boolean; isCollapsed?: boolean }): void {
    Object.assign(this, change)
    const { domObj, isCollapsed, isCollapsible } = this
    // Only direct children count, or the heading of a panel nested in the body could be taken.
    const toggler = domObj.querySelector<HTMLElement>(':scope > .panel-heading, :scope > .panel-footer')
    if (!toggler) return
    // This runs after each inserted child, so the remembered node keeps the same heading from
    // being wired twice. The wiring stays when collapsible is switched off, which is why the
    // handler asks again.
    if (isCollapsible && toggler !== this.toggler) {
      this.toggler = toggler
      likeButton(toggler, () => {
        if (this.isCollapsible) this.toggle()
      })
    }
    toggler.ariaExpanded = isCollapsible ? String(!isCollapsed) : null
    domObj.classList.toggle('is-closed', isCollapsible && isCollapsed)
  }

  private toggle(): void {
    const isOpening = this.isCollapsed
    const others =
      isOpening && this.parent.domObj.matches('.panel-group')
        ? (this.parent.elements ?? []).filter(
            (panel) =>
              panel instanceof BSPanel && panel !== this && panel.isCollapsible && !panel.isCollapsed,
          )
        : []
    const changed = [this, ...(others as BSPanel[])]
    // Each panel in the list flips. With A open in a group and B tapped, the list is B and A: B
    // opens, A closes, and one batch reports both. Closing finds no others, so a group may be
    // closed altogether.
    for (const panel of changed) panel.collapse({ isCollapsed: !panel.isCollapsed })
    this.client.mainFrame.sendEvents(
      changed.map((panel) => panel.changeEvent('collapsed', panel.isCollapsed)),
    )
  }
}

const alertProperties = declareProperties<BSAlert>({
  ...rowProperties(bootstrapWidgets.BSAlert),
  dismissible(alert, isDismissible: unknown) {
    alert.isDismissible = isDismissible === true
    alert.domObj.classList.toggle('alert-dismissible', alert.isDismissible)
  },
})

export class BSAlert extends fromRow(bootstrapWidgets.BSAlert) {
  isDismissible = false
  private readonly closer = createCloser(() => {
    this.updateElement({ visible: false })
    this.client.mainFrame.sendEvents([this.changeEvent('visible', false)])
  })

  override get properties(): PropertyTable {
    return alertProperties
  }

  protected override createNode(description: ElementDescription): HTMLElement {
    const node = super.createNode(description)
    node.role = 'alert'
    return node
  }

  /** A new text takes the button's place. */
  override updateElement(props: PropertySet): void {
    super.updateElement(props)
    // Appending moves the one closer to the end, so repeated updates never give a second.
    if (this.isDismissible) this.domObj.append(this.closer)
    else this.closer.remove()
  }
}

const progressProperties = declareProperties<BSProgress>({
  ...rowProperties(bootstrapWidgets.BSProgress),
  value: (progress, value: unknown) => progress.showValue(Number(value) || 0),
  type({ bar }, type: unknown) {
    for (const known of bootstrapWidgets.BSProgress.properties.type.own)
      bar.classList.toggle(`progress-bar-${known}`, known === type)
  },
  striped: ({ bar }, isStriped: unknown) => bar.classList.toggle('progress-bar-striped', isStriped === true),
  active: ({ bar }, isActive: unknown) => bar.classList.toggle('active', isActive === true),
  hasLabel({ bar, label }, hasLabel: unknown) {
    // The hidden text stays there for screen readers. A visible one needs the minimum width, or at
    // 0% the bar would have no room for it.
    label.className = hasLabel === true ? '' : 'sr-only'
    bar.style.minWidth = hasLabel === true ? '3em' : ''
  },
})

export class BSProgress extends fromRow(bootstrapWidgets.BSProgress) {
  readonly label = create('span', 'sr-only')
  readonly bar = create('div', 'progress-bar', this.label)

  override get properties(): PropertyTable {
    return progressProperties
  }

  protected override createNode(description: ElementDescription): HTMLElement {
    const node = super.createNode(description)
    node.role = 'progressbar'
    node.append(this.bar)
    return node
  }

  showValue(value: number): void {
    this.bar.style.width = `${value}%`
    this.label.textContent = `${value}%`
    this.domObj.ariaValueNow = String(value)
  }
}

const textProperties = declareProperties<BSText>({
  ...rowProperties(bootstrapWidgets.BSText),
  tag: (text, tag: unknown) => text.changeTag(textTag(tag)),
})

export class BSText extends fromRow(bootstrapWidgets.BSText) {
  override get properties(): PropertyTable {
    return textProperties
  }

  protected override createNode(description: ElementDescription): HTMLElement {
    // The row's copy carries the wanted tag, so the node is made with it from the start; later
    // changes go through changeTag.
    return rowNode({ ...bootstrapWidgets.BSText, tag: textTag(description.tag) }, description)
  }
}
