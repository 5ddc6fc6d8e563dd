// Two panels. On upright screens people begin with the left one. Later it is hidden there, or lies over the right one when it is
// asked for.

import { plainText } from '../../../common/texts'
import { panelWidgets } from '../../../common/widgets/panels'
import { declareCommands, declareProperties } from '../../widget'
import type { ElementDescription, PropertyTable, TreeNode } from '../../widget'
import { Container, containerCommands } from '../base/container'
import { create } from '../kit/create'
import { rowProperties } from '../kit/tableWidgets'

type Visibility = 'auto' | 'always' | 'never'

/**
 * What 'device' stands for on each type of device.
 */
const BY_DEVICE = { desktop: 'always', tablet: 'auto', smartphone: 'never' } as const

const commands = declareCommands<SplitView>(['showLeftPanel'], containerCommands)
const properties = declareProperties<SplitView>({
  ...rowProperties(panelWidgets.SplitView),
  // An empty or missing width, and 0 as well, becomes 300px.
  leftWidth: ({ domObj }, width: unknown) =>
    domObj.style.setProperty('--left-width', plainText(width || '300px')),
  leftVisibility: (split, when: unknown) => split.setVisibility(when),
  // The widget reports this value itself, so one that is set from outside changes nothing.
  portrait: () => undefined,
})

export class SplitView extends Container {
  private readonly left = create('div', 'splitview-leftpanel')
  private readonly right = create('div', 'splitview-rightpanel')
  private readonly sizes = new ResizeObserver(() => this.layOut())
  private when: Visibility = 'auto'
  /**
   * Kept apart from `when`, which then holds the resolved value: the first layout on an upright
   * screen still has to know that 'device' was asked for.
   */
  private isForDevice = false
  /**
   * Undefined until the first layout with a width, which `turn` recognises by this.
   */
  private isUpright: boolean | undefined
  /**
   * Undefined at first, so that the first decision counts as a change and is told, even if the
   * panel starts hidden.
   */
  private isShown: boolean | undefined

  override get commands(): ReadonlySet<string> {
    return commands
  }

  override get properties(): PropertyTable {
    return properties
  }

  protected override get ownEvents(): readonly string[] {
    return ['onOrientationChange', 'onVisibilityChange']
  }

  protected override createNode(): HTMLElement {
    const node = create('div', 'splitview splitview-backpanel', this.left, this.right)
    // A tap beside a panel that lies over the others puts it away.
    this.right.addEventListener('click', () => this.isShown && this.liesOver() && this.showLeftPanel(false))
    return node
  }

  override build(description: ElementDescription): void {
    super.build(description)
    // The left panel is observed too, because a new `leftWidth` can change it while the widget
    // keeps its size. An observer also reports once after it starts, and that brings the first
    // layout.
    for (const node of [this.domObj, this.left]) this.sizes.observe(node)
  }

  /** The elements of a screen inside this one stay together. */
  override appendChildObject(child: TreeNode, node: HTMLElement): void {
    // Climbs to the ancestor that is a direct child of this widget. For an element of a view
    // inside it, that is the view.
    let panel: TreeNode | undefined = child
    while (panel?.parent && panel.parent !== this) panel = panel.parent
    // The first content goes left. Later nodes follow only if their panel already has a node
    // there: with a view of 'title' and 'list', 'list' joins 'title', while a separate 'detail'
    // goes right.
    const isLeft = !this.elements?.length || panel?.rootNodes().some((one) => this.left.contains(one))
    ;(isLeft ? this.left : this.right).append(node)
  }

  /** New content for an empty left panel comes before that of the right one, but doesn't join it. */
  override onPositionChildObject(position: number): void {
    super.onPositionChildObject(position)
    if (position === 0 && this.left.childElementCount === 0)
      this.left.append(...(this.elements?.[0]?.rootNodes() ?? []))
  }

  override close(firstLevel?: boolean, triggerAnimation?: boolean): void {
    this.sizes.disconnect()
    super.close(firstLevel, triggerAnimation)
  }

  setVisibility(when: unknown): void {
    this.isForDevice = when === 'device'
    // Unknown values count as 'auto'.
    if (!this.isForDevice) this.when = when === 'always' || when === 'never' ? when : 'auto'
    else {
      this.when = BY_DEVICE[this.client.mainFrame.device.type]
      this.client.mainFrame.sendEvents([this.changeEvent('leftVisibility', this.when)])
    }
    // Before the first layout the orientation isn't known, and `turn` decides then.
    if (this.isUpright !== undefined) this.decide()
  }

  showLeftPanel(isShown: boolean): void {
    this.showLeft(isShown, this.liesOver())
  }

  /** Whoever edits the screen reaches a panel that is hidden. */
  showEditor(): void {
    this.showLeftPanel(!this.isShown)
  }

  /**
   * `isOver` is a parameter because `turn` shows the left panel on an upright screen without
   * laying it over. The classes are set even if the visibility stays the same, since the panel may
   * change from over to beside. The event is only sent for a real change.
   */
  private showLeft(isShown: boolean, isOver: boolean): void {
    this.domObj.classList.toggle('splitview--over', isShown && isOver)
    this.left.hidden = !isShown
    this.domObj.classList.toggle('splitview--both', isShown && !isOver)
    if (isShown === this.isShown) return
    this.isShown = isShown
    if (this.asked.has('onVisibilityChange')) this.sendEvent('onVisibilityChange', { visible: isShown })
  }

  private liesOver(): boolean {
    // With 'never' a panel that is asked for lies over the other on wide screens too.
    return this.when === 'never' || (this.when === 'auto' && this.isUpright === true)
  }

  private decide(): void {
    this.showLeftPanel(this.when === 'always' || (this.when === 'auto' && !this.isUpright))
  }

  private layOut(): void {
    const { clientHeight: height, clientWidth: width } = this.domObj
    // The client's root counts, not this widget, which may be narrow on a wide screen. A square
    // counts as not upright.
    const isUpright = this.client.root.clientWidth < this.client.root.clientHeight
    // Without a width nothing is laid out yet, and deciding now would use up the special first
    // turn.
    if (width === 0) return
    if (isUpright !== this.isUpright) this.turn(isUpright, { width, height })
    // Over the other panel it is as wide as it was beside it.
    if (!isUpright && this.isShown && !this.liesOver())
      this.domObj.style.setProperty('--over-width', `${this.left.offsetWidth}px`)
  }

  private turn(isUpright: boolean, size: { width: number; height: number }): void {
    const isFirst = this.isUpright === undefined
    // Set before the decision, because `decide` and `liesOver` read it.
    this.isUpright = isUpright
    // On a smartphone 'device' means 'never', yet the first upright layout still shows the left
    // panel. Later turns go through `decide`, which hides it.
    if (isFirst && isUpright && (this.isForDevice || this.when === 'auto')) this.showLeft(true, false)
    else this.decide()
    this.client.mainFrame.sendEvents([
      this.changeEvent('portrait', isUpright),
      ...this.eventIfAsked('onOrientationChange', size),
    ])
  }
}
