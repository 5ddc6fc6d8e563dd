// Pages below or above a bar of tabs. One of them is shown. The user may also turn them with a finger.

import { COLOURS, rareWidgets } from '../../../common/widgetTable'
import { plainText } from '../../../common/texts'
import { nextTurn } from '../../../common/turns'
import { declareProperties } from '../../widget'
import type { ElementDescription, InsertEntry, PropertySet, PropertyTable, TreeNode } from '../../widget'
import { AltContainer } from '../base/altContainer'
import { Container } from '../base/container'
import { create } from '../kit/create'
import { setIcon } from '../kit/icons'
import { platformOf } from '../kit/platform'
import { makePressable } from '../kit/press'
import { rowProperties } from '../kit/tableWidgets'
import { goThroughTabs } from '../kit/tabKeys'
import { IonNavController } from './navController'
import { HEADER_CAME, PAGE_TURNS } from './page'

/** Pixels in a millisecond. */
const FLICK = 0.2

const tabsProperties = declareProperties<IonTabs>({
  ...rowProperties<IonTabs>(rareWidgets.IonTabs, ({ root }) => root),
  // The pages keep their own colours.
  color: ({ bar }, colour: unknown) => {
    for (const known of COLOURS) bar.toggleAttribute(known, known === colour)
  },
  selectedPage: (tabs, page: unknown) => tabs.select(page),
  placement: (tabs, place: unknown) => tabs.placeBar(place),
  layout: (tabs, layout: unknown) => tabs.root.setAttribute('tabsLayout', plainText(layout ?? 'icon-top')),
})

export class IonTabs extends AltContainer {
  readonly root = create('ion-tabs', 'tabs-basic')
  readonly bar = create('ion-tabbar', 'show-tabbar')
  private oldPage: number | undefined
  /** The bars at the top of the pages may come, go and grow at any time. */
  private readonly headers = new ResizeObserver(() => this.leaveRoomForHeader())

  override get properties(): PropertyTable {
    return tabsProperties
  }

  override build(description: ElementDescription): void {
    const { selectedPage, ...others } = description
    super.build({ placement: undefined, ...others })
    this.selectedPage = Number(selectedPage) || 0
    this.showSelected()
  }

  protected override createNode(): HTMLElement {
    const pages = create('div', 'tab-pages')
    this.bar.role = 'tablist'
    this.bar.append(create('tab-highlight'))
    this.bar.addEventListener('keydown', (event) => this.onKey(event))
    this.root.append(this.bar, pages)
    pages.addEventListener(HEADER_CAME, ({ target }) => this.headers.observe(target as HTMLElement))
    pages.addEventListener(PAGE_TURNS, () => this.leaveRoomForHeader())
    return pages
  }

  override getRootObject(): HTMLElement {
    return this.root
  }

  override get pages(): readonly IonTab[] {
    return (this.elements ?? []).filter((child) => child instanceof IonTab)
  }

  /** A quick flick turns the page, or leaves it, however short it is. */
  override isEnough(part: number, speed: number): boolean {
    return Math.abs(speed) > FLICK ? speed > 0 : part > 0.5
  }

  /** A tab that can't be pressed can't be reached by a finger either. */
  override nextPage(from: number, isBack: boolean): number {
    const next = super.nextPage(from, isBack)
    const button = this.pages[next]?.button
    return button?.hidden || button?.disabled ? this.nextPage(next, isBack) : next
  }

  override appendChildObject(child: TreeNode, node: HTMLElement): void {
    super.appendChildObject(child, node)
    if (!(child instanceof IonTab)) return
    this.bar.append(child.button)
    makePressable(child.button, (event) => {
      const page = this.pages.indexOf(child)
      const isNew = page !== this.selectedPage
      if (isNew) this.turnTo(page)
      child.tellClick(event)
      if (isNew) this.tellPage()
    })
  }

  override onPositionChildObject(position: number): void {
    super.onPositionChildObject(position)
    this.bar.append(...this.pages.map(({ button }) => button))
  }

  override insertBefore(entry: InsertEntry): TreeNode | undefined {
    const tab = super.insertBefore(entry)
    this.markSelected()
    return tab
  }

  /** The application side hears of its own choice once the change that the user sees has ended. */
  override select(value: unknown): void {
    const page = Number.parseInt(String(value), 10) || 0
    if (page !== this.selectedPage) this.turnTo(page)
  }

  protected override onTurned(): void {
    this.tellPage()
  }

  /** A tab without a page of its own leaves the last one where it is. */
  override showSelected(): void {
    const { pages } = this
    if (hasPage(pages[this.selectedPage ?? 0]) || !pages.some(hasPage)) super.showSelected()
    this.markSelected()
    this.leaveRoomForHeader()
  }

  /** A bar at the top stands below that of the page. */
  private leaveRoomForHeader(): void {
    const height = this.pages
      .filter(({ domObj }) => domObj.classList.contains('show-tab'))
      .flatMap((tab) => tab.headers())
      .reduce((sum, header) => sum + header.offsetHeight, 0)
    this.root.classList.toggle('has-header', height > 0)
    this.root.style.setProperty('--header', `${height}px`)
  }

  override showPage(page: TreeNode, isShown: boolean): void {
    if (page instanceof IonTab) page.showPage(isShown)
    else super.showPage(page, isShown)
  }

  /** On Android the bar is normally at the top. */
  placeBar(place: unknown): void {
    const usual = platformOf(this.client) === 'ios' ? 'bottom' : 'top'
    this.root.setAttribute('tabsPlacement', plainText(place || usual))
  }

  private turnTo(to: number): void {
    const from = this.selectedPage
    this.oldPage = from
    this.selectedPage = to
    this.markSelected()
    const change = this.animations?.find(({ trigger }) => trigger === 'change')
    const isSeen = from !== undefined && change && this.animate !== false && hasPage(this.pages[to])
    if (!isSeen || !this.turn(from, to, change)) this.showSelected()
  }

  private tellPage(): void {
    const { oldPage, selectedPage: newPage } = this
    this.client.mainFrame.sendEvents([
      this.changeEvent('selectedPage', newPage),
      ...this.eventIfAsked('onChangePage', { oldPage, newPage }),
    ])
  }

  markSelected(): void {
    const tabs = this.pages
    const chosen = tabs[this.selectedPage ?? 0]
    for (const tab of tabs) tab.select(tab === chosen)
    // The line that marks it slides along.
    const shown = tabs.filter(({ button }) => !button.hidden)
    this.bar.style.setProperty('--tabs', String(shown.length))
    this.bar.style.setProperty('--chosen', String(shown.findIndex((tab) => tab === chosen)))
  }

  private onKey(event: KeyboardEvent): void {
    goThroughTabs(event, [...this.bar.querySelectorAll<HTMLElement>('.tab-button:not(:disabled, [hidden])')])
  }
}

function hasPage(tab: TreeNode | undefined): boolean {
  return tab !== undefined && 'elements' in tab && (tab.elements?.length ?? 0) > 0
}

const tabProperties = declareProperties<IonTab>({
  ...rowProperties(rareWidgets.IonTab),
  title: (tab, title: unknown) => tab.change({ title: plainText(title ?? '') }),
  icon: (tab, icon: unknown) => tab.change({ icon: plainText(icon ?? '') }),
  badge: (tab, badge: unknown) => tab.change({ badge: plainText(badge ?? '') }),
  badgecolor: (tab, colour: unknown) => tab.change({ colour: plainText(colour || 'danger') }),
  disabled: (tab, isDisabled: unknown) => (tab.button.disabled = isDisabled === true),
})

export class IonTab extends Container {
  readonly button = create('button', 'tab-button disable-hover')
  private readonly look = { title: '', icon: '', badge: '', colour: 'danger' }
  private isChosen = false

  override get properties(): PropertyTable {
    return tabProperties
  }

  protected override createNode(): HTMLElement {
    const page = create('ion-tab')
    page.role = 'tabpanel'
    this.button.role = 'tab'
    return page
  }

  override updateElement(props: PropertySet): void {
    // The tabs decide when the page is shown. A hidden tab has neither button nor page.
    if (props.visible !== undefined) {
      this.button.hidden = !props.visible
      this.showPage(this.isChosen)
    }
    delete props.visible
    super.updateElement(props)
    this.tellTabs()
  }

  protected override get ownEvents(): readonly string[] {
    return [...super.ownEvents, 'onClick']
  }

  /** The tabs don't show a tab without a page. */
  override insertBefore(entry: InsertEntry): TreeNode | undefined {
    const wasEmpty = !hasPage(this)
    const page = super.insertBefore(entry)
    if (wasEmpty && this.parent instanceof IonTabs) this.parent.showSelected()
    return page
  }

  override close(firstLevel?: boolean, triggerAnimation?: boolean): void {
    this.button.remove()
    super.close(firstLevel, triggerAnimation)
    // Until then the tabs still count this one.
    nextTurn(() => this.tellTabs())
  }

  private tellTabs(): void {
    if (this.parent instanceof IonTabs) this.parent.markSelected()
  }

  change(change: Partial<typeof this.look>): void {
    const { title, icon, badge, colour } = Object.assign(this.look, change)
    const image = create('ion-icon')
    setIcon(this.client, image, icon, 'tab-button-icon')
    this.button.replaceChildren(
      ...(icon ? [image] : []),
      create('span', 'tab-button-text', title),
      create('ion-badge', `tab-badge badge-${colour}`, badge),
    )
    this.button.classList.toggle('has-icon', icon !== '')
    this.button.classList.toggle('has-title', title !== '')
    this.button.classList.toggle('has-badge', badge !== '')
    this.domObj.ariaLabel = title
  }

  /** The bars at the top of the tab's page. In a stack of pages, that is the one on top. */
  headers(): HTMLElement[] {
    // A page may have a stack of its own, below its bar.
    const stack = this.getElements(IonNavController).find(
      ({ domObj }) => domObj.closest('ion-page, ion-tab') === this.domObj,
    )
    const page = stack?.pages[stack.selectedPage ?? 0]
    const nodes = page?.rootNodes() ?? [this.domObj]
    return nodes.flatMap((node) => [...node.querySelectorAll<HTMLElement>('ion-header')])
  }

  select(isSelected: boolean): void {
    this.button.ariaSelected = String(isSelected)
  }

  showPage(isChosen: boolean): void {
    this.isChosen = isChosen
    const isShown = isChosen && !this.button.hidden
    if (this.domObj.classList.contains('show-tab') === isShown) return
    this.domObj.classList.toggle('show-tab', isShown)
    this.visibilityChanged(isShown)
  }

  tellClick(event: Event): void {
    if (this.asked.has('onClick')) this.sendEvent('onClick', this.saveEvent(event))
  }
}
