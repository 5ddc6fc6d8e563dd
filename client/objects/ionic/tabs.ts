// Pages below or above a bar of tabs. One of them is shown. The user may also turn them with a finger.

import { rareWidgets } from '../../../common/widgetTable'
import { plainText } from '../../../common/texts'
import { declareProperties } from '../../widget'
import type { ElementDescription, PropertySet, PropertyTable, TreeNode } from '../../widget'
import { AltContainer } from '../base/altContainer'
import { Container } from '../base/container'
import { create } from '../kit/create'
import { setIcon } from '../kit/icons'
import { platformOf } from '../kit/platform'
import { makePressable } from '../kit/press'
import { rowProperties } from '../kit/tableWidgets'

const tabsProperties = declareProperties<IonTabs>({
  ...rowProperties(rareWidgets.IonTabs),
  selectedPage: (tabs, page: unknown) => tabs.select(page),
  placement: (tabs, place: unknown) => tabs.placeBar(place),
  layout: (tabs, layout: unknown) => tabs.root.setAttribute('tabsLayout', plainText(layout ?? 'icon-top')),
})

export class IonTabs extends AltContainer {
  readonly root = create('ion-tabs', 'tabs-basic')
  private readonly bar = create('ion-tabbar', 'show-tabbar')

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
    this.bar.addEventListener('keydown', (event) => this.onKey(event))
    this.root.append(this.bar, pages)
    return pages
  }

  override getRootObject(): HTMLElement {
    return this.root
  }

  override appendChildObject(child: TreeNode, node: HTMLElement): void {
    super.appendChildObject(child, node)
    if (!(child instanceof IonTab)) return
    this.bar.append(child.button)
    makePressable(child.button, (event) => {
      child.tellClick(event)
      this.turnTo(child)
    })
  }

  override onPositionChildObject(position: number): void {
    super.onPositionChildObject(position)
    this.bar.append(...(this.elements ?? []).flatMap((tab) => (tab instanceof IonTab ? tab.button : [])))
  }

  override showSelected(): void {
    super.showSelected()
    this.markSelected()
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

  private turnTo(tab: IonTab): void {
    const from = this.selectedPage ?? 0
    const to = this.elements!.indexOf(tab)
    if (from === to) return
    this.takeTurn(from, to)
    this.markSelected()
    const change = this.animations?.find(({ trigger }) => trigger === 'change')
    if (!change || this.animate === false || !this.turn(from, to, change)) this.showSelected()
  }

  private markSelected(): void {
    for (const [index, tab] of (this.elements ?? []).entries())
      if (tab instanceof IonTab) tab.select(index === this.selectedPage)
  }

  private onKey(event: KeyboardEvent): void {
    const step = { ArrowLeft: -1, ArrowRight: 1 }[event.key]
    const buttons = [...this.bar.querySelectorAll<HTMLElement>('.tab-button:not(:disabled, [hidden])')]
    const at = buttons.indexOf(document.activeElement as HTMLElement)
    if (!step || at < 0) return
    event.preventDefault()
    buttons.at((at + step) % buttons.length)?.focus()
  }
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
    // The tabs decide whether the page is shown. `visible` only hides the button.
    if (props.visible !== undefined) this.button.hidden = !props.visible
    delete props.visible
    super.updateElement(props)
  }

  protected override get ownEvents(): readonly string[] {
    return [...super.ownEvents, 'onClick']
  }

  override close(firstLevel?: boolean, triggerAnimation?: boolean): void {
    this.button.remove()
    super.close(firstLevel, triggerAnimation)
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

  select(isSelected: boolean): void {
    this.button.ariaSelected = String(isSelected)
  }

  showPage(isShown: boolean): void {
    if (this.domObj.classList.contains('show-tab') === isShown) return
    this.domObj.classList.toggle('show-tab', isShown)
    this.visibilityChanged(isShown)
  }

  tellClick(event: Event): void {
    if (this.asked.has('onClick')) this.sendEvent('onClick', this.saveEvent(event))
  }
}
