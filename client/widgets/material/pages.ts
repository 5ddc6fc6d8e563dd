// The frame of a page with its drawer, and links that turn pages.

import { materialWidgets } from '../../../common/widgets/material'
import { declareProperties } from '../../widget'
import type { ElementDescription, InsertEntry, PropertySet, PropertyTable, TreeNode } from '../../widget'
import type { WidgetRow } from '../../../common/widgetTable'
import type { Container } from '../base/container'
import { create } from '../kit/create'
import { isOpen, likeMenu } from '../kit/dropDown'
import { LinkButton, linkProperties } from '../kit/links'
import { fromRow, rowProperties } from '../kit/tableWidgets'
import { goThroughTabs } from '../kit/tabKeys'
import { showIcon } from './icons'

const linkTable = declareProperties(rowProperties(materialWidgets.MDLink), linkProperties)

export class MDLink extends LinkButton {
  override get properties(): PropertyTable {
    return linkTable
  }
}

/** A page tells it when the application side shows or hides it, or makes it one. */
const TURNED = 'page-turned'

/** Each link of the bar shows the page of its number. Both can change at any time. `around`: holds both. */
function turnsPages(around: Container, bar: Container, pages: () => readonly Container[]): void {
  // Read anew each time, since a place in this list is what ties a link to its page.
  const links = (): MDLink[] => (bar.elements ?? []).filter((link) => link instanceof MDLink)
  // Brings roles and marks in line with the pages as they are now. It changes no page and sends
  // nothing, so it may run at any time and more often than needed.
  const mark = (): void => {
    const all = pages()
    for (const page of all) page.domObj.role = 'tabpanel'
    for (const [at, link] of links().entries()) {
      // When there are more links than pages, `all[at]` is undefined and the link counts as not
      // shown.
      const isShown = all[at]?.domObj.matches('.is-active') === true
      link.domObj.classList.toggle('is-active', isShown)
      link.domObj.role = 'tab'
      link.domObj.ariaSelected = String(isShown)
    }
  }
  bar.domObj.role = 'tablist'
  mark()
  around.domObj.addEventListener(TURNED, mark)
  // The links may be rows of a list, which come later.
  new MutationObserver(mark).observe(bar.domObj, { childList: true })
  // A link that tells its click keeps it for itself.
  const turn = (event: Event): void => {
    // A press between the links gives -1, for which there is no page, and nothing happens.
    const pressed = links().findIndex(
      ({ domObj }) => event.target instanceof Node && domObj.contains(event.target),
    )
    const all = pages()
    const page = all[pressed]
    // A link with an address is left to the browser.
    if (!page || links()[pressed]!.domObj.hasAttribute('href')) return
    // Keeps the pages whose state is not yet the wanted one. With page 0 shown and link 1 pressed,
    // 0 and 1 differ and a hidden page 2 doesn't. A press on the link of the shown page changes
    // nothing.
    const changed = all.filter((other) => other.domObj.matches('.is-active') !== (other === page))
    for (const other of changed) other.domObj.classList.toggle('is-active', other === page)
    // The classes were switched here directly, without the event that otherwise calls it.
    mark()
    bar.client.mainFrame.sendEvents(changed.map((other) => other.changeEvent('default', other === page)))
  }
  bar.domObj.addEventListener('click', turn, true)
  // Keys pass over links that are disabled or hidden, but these still count when links are matched
  // with pages.
  bar.domObj.addEventListener('keydown', (event) =>
    goThroughTabs(
      event,
      links().flatMap(({ domObj }) => (domObj.matches(':disabled, [hidden]') ? [] : [domObj])),
    ),
  )
}

function pageOf(row: WidgetRow): typeof Container {
  return class extends fromRow(row) {
    override updateElement(props: PropertySet): void {
      // This must come first, because `mark` runs during the event below and reads the classes as
      // they then are. The role is also cleared before the event, and `mark` gives it back to
      // those that are still pages.
      super.updateElement(props)
      // Only some types are pages.
      if ('type' in props) this.domObj.role = null
      if ('default' in props || 'type' in props)
        this.domObj.dispatchEvent(new Event(TURNED, { bubbles: true }))
    }
  }
}

export const MDHeader = fromRow(materialWidgets.MDHeader)
export const MDHeaderRow = fromRow(materialWidgets.MDHeaderRow)
export const MDContent = pageOf(materialWidgets.MDContent)
export const MDTabBar = fromRow(materialWidgets.MDTabBar)
export const MDTabPanel = pageOf(materialWidgets.MDTabPanel)

export class MDTab extends fromRow(materialWidgets.MDTab) {
  /**
   * The bar that is already tied to the pages. Without it, each insertion would add another set of
   * listeners.
   */
  private bar: TreeNode | undefined

  override build(description: ElementDescription): void {
    super.build(description)
    this.findBar()
  }

  override insertBefore(entry: InsertEntry): TreeNode | undefined {
    const child = super.insertBefore(entry)
    // A new bar must be listening before the event. The event is needed because a new page shifts
    // the numbers of those after it, though nothing changes in them.
    this.findBar()
    this.domObj.dispatchEvent(new Event(TURNED))
    return child
  }

  private findBar(): void {
    const bar = this.elements?.find((child) => child instanceof MDTabBar)
    if (!bar || bar === this.bar) return
    this.bar = bar
    turnsPages(this, bar, () => (this.elements ?? []).filter((child) => child instanceof MDTabPanel))
  }
}

/** The browser closes it when people press elsewhere. In wide windows it can stand beside the page. */
export class MDDrawer extends fromRow(materialWidgets.MDDrawer) {
  override get commands(): ReadonlySet<string> {
    return new Set([...super.commands, 'show'])
  }

  protected override createNode(description: ElementDescription): HTMLElement {
    const node = super.createNode(description)
    node.popover = 'auto'
    likeMenu(node)
    // It comes last, so that no role given before stays on the node.
    node.role = null
    return node
  }

  /**
   * Anything but `true` closes it. A drawer that is already as wanted is left alone.
   */
  show(isShown: unknown): void {
    if (isShown !== isOpen(this.domObj)) this.domObj.togglePopover(isShown === true)
  }
}

export class MDLayout extends fromRow(materialWidgets.MDLayout) {
  override build(description: ElementDescription): void {
    super.build(description)
    // Gives the first child of a kind. Children can be looked for only after `super.build`.
    const find = <T extends TreeNode>(kind: abstract new (...given: never[]) => T): T | undefined =>
      this.elements?.find((child) => child instanceof kind) as T | undefined
    const [header, drawer] = [find(MDHeader), find(MDDrawer)]
    // Without a header the button stands in the layout itself, and without a drawer there is none.
    if (drawer) (header ?? this).domObj.prepend(this.createButton(drawer))
    const bar = header?.elements?.find(
      (row) => row instanceof MDHeaderRow && row.domObj.matches('.mdl-layout__tab-bar'),
    )
    if (bar instanceof MDHeaderRow)
      turnsPages(this, bar, () =>
        this.getElements(MDContent).filter(({ domObj }) => domObj.matches('.mdl-layout__tab-panel')),
      )
  }

  private createButton(drawer: MDDrawer): HTMLElement {
    const icon = create('span')
    showIcon(icon, 'menu')
    const button = create('button', 'mdl-layout__drawer-button', icon)
    button.ariaLabel = 'Menu'
    // The browser opens and closes the drawer by this link between the two, so no click listener
    // is needed.
    button.popoverTargetElement = drawer.domObj
    return button
  }
}
