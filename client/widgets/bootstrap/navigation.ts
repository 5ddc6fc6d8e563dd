// Bars with links, and lists of links that turn pages.

import { bootstrapWidgets } from '../../../common/widgets/bootstrap'
import { declareProperties } from '../../widget'
import type { ElementDescription, PropertySet, PropertyTable, TreeNode } from '../../widget'
import { create } from '../kit/create'
import { openedBy } from '../kit/dropDown'
import { ListLink, linkProperties } from '../kit/links'
import { fromRow, rowProperties } from '../kit/tableWidgets'
import { BSDDMenu } from './menu'

/**
 * Runs navigation links, the pages that tabs switch, and bars whose sections can fold. A click on
 * a tab goes through `turnPage`, which shows the page, corrects the state of the links beside it
 * and reports the differences together. A change of the `active` property goes through `choose`
 * alone and reports nothing here. In a bar, a header's button calls `showContent` on the next
 * section, and that section writes its state back to the button.
 */
const linkOwn = declareProperties<BSNavLink>(
  {
    className: (link, words: unknown) => link.addWords(words),
    active: (link, isActive: unknown) => link.choose(isActive === true),
    disabled: (link, isDisabled: unknown) => {
      link.item.classList.toggle('disabled', isDisabled === true)
      link.domObj.ariaDisabled = isDisabled === true ? 'true' : null
    },
  },
  linkProperties,
)

export class BSNavLink extends ListLink {
  isActive = false
  private readonly caret = create('span', 'caret')
  private hasMenu = false

  override get properties(): PropertyTable {
    return linkOwn
  }

  /** A new text takes the arrow's place. */
  override updateElement(props: PropertySet): void {
    super.updateElement(props)
    if (this.hasMenu && !this.caret.isConnected) this.domObj.append(' ', this.caret)
  }

  protected override createNode(description: ElementDescription): HTMLElement {
    const node = super.createNode(description)
    // `true` makes the item hear the click on its way down, before listeners on the link inside
    // it. The active states are therefore already new when those run.
    this.item.addEventListener('click', (event) => this.turnPage(event), true)
    return node
  }

  /** A menu stands beside the link. */
  override appendChildObject(child: TreeNode, node: HTMLElement): void {
    if (!(child instanceof BSDDMenu)) {
      super.appendChildObject(child, node)
      return
    }
    this.item.classList.add('dropdown')
    this.item.append(node)
    // The place is asked of the menu when it is needed, so a later change of its classes still
    // counts.
    openedBy(this.domObj, node, () => child.place())
    this.domObj.append(' ', this.caret)
    this.hasMenu = true
  }

  /**
   * Touches this link alone: the caller has to switch off the others. A link that becomes inactive
   * hides no page, since a page goes when another of its group is shown.
   */
  choose(isActive: boolean): void {
    this.isActive = isActive
    this.item.classList.toggle('active', isActive)
    this.domObj.ariaCurrent = isActive ? 'true' : null
    if (isActive) this.showPage()
  }

  private turnPage(event: Event): void {
    // A link with a menu opens that menu and turns no page, and lists without the tab or pill
    // class keep their plain links.
    if (!this.isTab || this.item.matches('.disabled, .dropdown')) return
    // Otherwise the browser would follow "#name" by itself, changing the address and scrolling to
    // the page.
    if (this.target) event.preventDefault()
    this.showPage()
    // Keeps the links whose state has to flip. If A is active among A, B and C, a click on C
    // leaves A and C: A turns false, C turns true, and B is not reported. A second click on C
    // leaves none.
    const changed = this.links.filter((link) => link.isActive !== (link === this))
    // This must come before the events are made, because they read the new `isActive`.
    for (const link of changed) link.choose(link === this)
    this.client.mainFrame.sendEvents(changed.map((link) => link.changeEvent('active', link.isActive)))
  }

  /** Tabs show the page of the same number in the box that follows them, or the one that their address names. */
  private showPage(): void {
    if (!this.isTab) return
    const { links, target } = this
    const box = this.parent.domObj.nextElementSibling
    const pages = box?.matches('.tab-content') ? box.children : []
    // Without a name, the second navigation link shows the second child of the box. Elements of
    // other kinds in the list are not counted.
    const page = target ? document.getElementById(target) : pages[links.indexOf(this)]
    // If no page is found, the list is empty and the page shown so far stays.
    for (const other of page?.parentElement?.children ?? []) other.classList.toggle('active', other === page)
  }

  private get isTab(): boolean {
    return this.parent.domObj.matches('.nav-tabs, .nav-pills')
  }

  private get links(): BSNavLink[] {
    return (this.parent.elements ?? []).filter((link) => link instanceof BSNavLink)
  }

  private get target(): string | undefined {
    // "#prices" gives "prices"; "#" alone or "/list#prices" gives nothing. The attribute is read
    // because the `href` property would hold the full address.
    return /^#(.+)/.exec(this.domObj.getAttribute('href') ?? '')?.[1]
  }
}

const barProperties = declareProperties<BSNavBar>({
  ...rowProperties(bootstrapWidgets.BSNavBar),
  inverted({ domObj }, isInverted: unknown) {
    domObj.classList.toggle('navbar-inverse', isInverted === true)
    domObj.classList.toggle('navbar-default', isInverted !== true)
  },
})

export class BSNavBar extends fromRow(bootstrapWidgets.BSNavBar) {
  private readonly inside = create('div', 'container-fluid')

  override get properties(): PropertyTable {
    return barProperties
  }

  protected override createNode(description: ElementDescription): HTMLElement {
    const node = super.createNode(description)
    // Uses a field of this class, so the node can only be made once the field initialisers have
    // run.
    node.append(this.inside)
    return node
  }

  override get textNode(): HTMLElement {
    return this.inside
  }

  override appendChildObject(_child: TreeNode, node: HTMLElement): void {
    this.inside.append(node)
  }
}

export class BSNavSection extends fromRow(bootstrapWidgets.BSNavSection) {
  /** The button in a header, which shows the part after it. */
  private button: HTMLElement | undefined

  override get commands(): ReadonlySet<string> {
    return new Set([...super.commands, 'showContent'])
  }

  override updateElement(props: PropertySet): void {
    super.updateElement(props)
    // An update without `type` must leave the button alone, so the presence of the key is tested
    // and not its value.
    if ('type' in props) this.showButton(props.type === 'header')
    // A new text has taken its place.
    else if (this.button && !this.button.parentNode) this.domObj.prepend(this.button)
  }

  private showButton(isShown: boolean): void {
    this.button?.remove()
    this.button = undefined
    if (!isShown) return
    const bars = Array.from({ length: 3 }, () => create('span', 'icon-bar'))
    this.button = create('button', 'navbar-toggle collapsed', ...bars)
    this.button.ariaLabel = 'Menu'
    this.button.ariaExpanded = 'false'
    this.button.addEventListener('click', () => {
      // The next section is looked up at each click, so it may be added after the header. Its `in`
      // class is the state that the click reverses.
      const part = this.neighbour(1)
      part?.showContent(!part.domObj.matches('.in'))
    })
    this.domObj.prepend(this.button)
  }

  private neighbour(step: number): BSNavSection | undefined {
    const { elements = [] } = this.parent
    // For a header at place 0, step 1 gives the element at 1, while step -1 finds nothing.
    const found = elements[elements.indexOf(this) + step]
    return found instanceof BSNavSection ? found : undefined
  }

  override appendChildObject(child: TreeNode, node: HTMLElement): void {
    if (!node.matches('.navbar-right')) node.classList.add('navbar-left')
    super.appendChildObject(child, node)
  }

  showContent(isShown: unknown): void {
    this.domObj.classList.toggle('in', isShown === true)
    // The button belongs to the section before this one. Setting its state here keeps it right
    // when a command, not the button, has opened the section.
    const button = this.neighbour(-1)?.button
    if (button) button.ariaExpanded = String(isShown === true)
  }
}
