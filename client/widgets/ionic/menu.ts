// The side menu. It slides over the page or pushes it aside. In a split pane it can stand beside the page all the time.

import { nextTurn } from '../../../common/turns'
import { mobileWidgets } from '../../../common/widgetTable'
import { declareProperties, move, onDrag } from '../../widget'
import type { ElementDescription, PropertySet, PropertyTable } from '../../widget'
import { Container } from '../base/container'
import { create } from '../kit/create'
import { platformOf } from '../kit/platform'
import { rowProperties } from '../kit/tableWidgets'

const SLIDE = { duration: 200, easing: 'ease' }
/** Opacity of the backdrop behind the open menu. */
const DIMMED = { overlay: 0.35, reveal: 0.26 }
/** The menu closes when it is pulled aside by so many pixels. */
const ENOUGH = 40
/** How long a press beside it does nothing, in ms. */
const AFTER_PULL = 500

const properties = declareProperties<IonMenu>({
  ...rowProperties(mobileWidgets.IonMenu),
  type: (menu, type: unknown) => {
    if (type === 'overlay' || type === 'reveal') menu.type = type
  },
})

export class IonMenu extends Container {
  type: 'overlay' | 'reveal' = platformOf(this.client) === 'md' ? 'overlay' : 'reveal'
  /** The part of the menu that is out of sight, from 0 to 1. */
  private hidden = 1
  private motion: Animation | undefined
  private focusedBefore: Element | null = null
  private readonly backdrop = create('ion-backdrop')
  private readonly root = create('ion-menu')

  override get properties(): PropertyTable {
    return properties
  }

  protected override createNode(): HTMLElement {
    const { root, backdrop, client } = this
    const inner = create('div', 'menu-inner')
    inner.tabIndex = -1
    inner.role = 'navigation'
    inner.ariaLabel = 'Menu'
    root.append(backdrop, inner)
    root.hidden = true
    // The end of a pull is no press.
    backdrop.addEventListener('click', () => {
      if (!client.mainFrame.isClickPrevented(AFTER_PULL)) this.setVisible(false, true)
    })
    root.addEventListener('keydown', (event) => {
      if (event.key === 'Escape' && !this.isBeside) this.setVisible(false, true)
    })
    let last = 0
    let isClosing = false
    onDrag(client, root, {
      axis: 'x',
      start: ({ dx }) => this.visible === true && !this.isBeside && dx < 0,
      move: ({ dx }) => {
        const width = inner.offsetWidth
        isClosing = dx <= last && -dx > Math.min(width / 2, ENOUGH)
        last = dx
        this.showAt(Math.max(-dx / width, 0))
      },
      end: () => {
        last = 0
        this.setVisible(!isClosing, true)
      },
    })
    return inner
  }

  override build(description: ElementDescription): void {
    super.build(description)
    // A menu that was open before its page was loaded again comes before the rest of that page.
    nextTurn(() => {
      if (!this.visible || this.isBeside) return
      this.showAt(this.hidden)
      this.holdFocus(true)
    })
  }

  /** The page below takes keys and taps again. */
  override close(firstLevel?: boolean, triggerAnimation?: boolean): void {
    if (this.visible && !this.isBeside) this.setVisible(false, false)
    super.close(firstLevel, triggerAnimation)
  }

  override getRootObject(): HTMLElement {
    return this.root
  }

  override updateElement(props: PropertySet): void {
    this.purgeMyProp(props)
    const { visible } = props
    delete props.visible
    super.updateElement(props)
    if (typeof visible === 'boolean' && visible !== (this.visible ?? false)) this.setVisible(visible, false)
  }

  protected override get ownEvents(): readonly string[] {
    return [...super.ownEvents, 'onVisibilityChange']
  }

  setVisible(isVisible: boolean, isReported: boolean): void {
    this.visible = isVisible
    if (this.isBeside) this.root.hidden = !isVisible
    else this.slide(isVisible)
    this.visibilityChanged(isVisible)
    if (!isReported) return
    this.client.mainFrame.sendEvents([
      this.changeEvent('visible', isVisible),
      ...this.eventIfAsked('onVisibilityChange'),
    ])
  }

  /** The menu stands beside the page. Then it neither slides nor has a backdrop. */
  private get isBeside(): boolean {
    return this.root.matches('.split-pane-visible > .split-pane-side')
  }

  /** The split pane now has room for the menu, or no longer has. */
  standBeside(isBeside: boolean): void {
    this.motion?.finish()
    if (isBeside) this.showAt(0)
    this.holdFocus(false)
    this.setVisible(isBeside, true)
  }

  private slide(isVisible: boolean): void {
    const { root, domObj } = this
    if (root.hidden && !isVisible) return
    root.hidden = false
    this.holdFocus(isVisible)
    const before = this.stylesAt(this.hidden)
    this.hidden = isVisible ? 0 : 1
    const after = this.stylesAt(this.hidden)
    const page = this.page()
    const slide = this.animate === false ? { duration: 0 } : SLIDE
    if (page) move(page, [before.page, after.page], slide)
    move(this.backdrop, [before.backdrop, after.backdrop], slide)
    const motion = move(domObj, [before.menu, after.menu], slide, () => {
      if (this.motion === motion) root.hidden = !isVisible
    })
    this.motion = motion
  }

  private showAt(hidden: number): void {
    this.hidden = hidden
    const { menu, page, backdrop } = this.stylesAt(hidden)
    Object.assign(this.domObj.style, menu)
    Object.assign(this.backdrop.style, backdrop)
    Object.assign(this.page()?.style ?? {}, page)
  }

  /** The menu always lies above the page. With "reveal" it looks as if the page above it moved away. */
  private stylesAt(hidden: number): Record<'menu' | 'page' | 'backdrop', Record<string, string>> {
    const way = `${hidden * 100}%`
    return {
      menu:
        this.type === 'reveal'
          ? { clipPath: `inset(0 ${way} 0 0)`, transform: 'none' }
          : { clipPath: 'none', transform: `translateX(-${way})` },
      page: { transform: hidden < 1 ? `translateX(calc(var(--menu-width) * ${1 - hidden}))` : 'none' },
      backdrop: { opacity: String(DIMMED[this.type] * (1 - hidden)) },
    }
  }

  /** The page that the menu pushes aside. */
  private page(): HTMLElement | null {
    return this.type === 'reveal' && !this.isBeside
      ? (this.root.parentElement?.querySelector('ion-nav, ion-page') ?? null)
      : null
  }

  /**
   * While the menu lies over the page, nothing else can have the focus. Afterwards the focus returns to where it was.
   */
  private holdFocus(isHeld: boolean): void {
    const { root, domObj, focusedBefore } = this
    for (const other of root.parentElement?.children ?? [])
      if (other !== root && other instanceof HTMLElement) other.inert = isHeld
    const { activeElement } = document
    if (isHeld) {
      this.focusedBefore = activeElement
      domObj.focus({ preventScroll: true })
      return
    }
    // The focus only returns if the user hasn't moved it since. A press beside the menu moves it to the app's root,
    // which doesn't count.
    const isFree = activeElement === this.client.root || root.contains(activeElement)
    if (isFree && focusedBefore instanceof HTMLElement) focusedBefore.focus({ preventScroll: true })
  }
}
