// The bar at the top of a page, with buttons for the way back and for the menu.

import { mobileWidgets } from '../../../common/widgetTable'
import { plainText } from '../../../common/texts'
import { declareProperties } from '../../widget'
import type { ElementDescription, PropertyTable } from '../../widget'
import { create } from '../kit/create'
import { getIconSet, hasNewerIcons, setIcon } from '../kit/icons'
import { ownWords } from '../kit/ownWords'
import { platformOf } from '../kit/platform'
import type { Platform } from '../kit/platform'
import { makePressable } from '../kit/press'
import { rowProperties } from '../kit/tableWidgets'
import { IonToolbar } from './toolbar'

const USUAL_TEXT = '<Back'

const properties = declareProperties<IonNavBar>({
  ...rowProperties(mobileWidgets.IonNavBar),
  backButtonText: (bar, text: unknown) => bar.setBackText(plainText(text ?? USUAL_TEXT)),
  backButton: (bar, isShown: unknown) => bar.showBackButton(isShown === true),
  menuButton: (bar, isShown: unknown) => bar.showMenuButton(isShown === true),
})

/** Milliseconds in which people tap a second time because the page hasn't gone yet. A slow phone takes long for that. */
const SECOND_TAP = 2500
/** The same on a page that handles steps back itself: it may stay, and the next tap be meant for its next step. */
const SECOND_TAP_WITHIN = 700

/** The menu that the button opens. */
interface SideMenu {
  setVisible(isVisible: boolean, isReported: boolean): void
}

export class IonNavBar extends IonToolbar {
  private backText = USUAL_TEXT
  private backButton: HTMLElement | undefined
  private menuButton: HTMLElement | undefined

  protected override get row() {
    return mobileWidgets.IonNavBar
  }

  override get properties(): PropertyTable {
    return properties
  }

  override build(description: ElementDescription): void {
    const hasMenu = description.menuButton === undefined && this.findMenu() !== undefined
    super.build(hasMenu ? { ...description, menuButton: true } : description)
  }

  protected override get ownEvents(): readonly string[] {
    return [...super.ownEvents, 'onBackButton', 'onMenuButton']
  }

  /** Whether the page handles steps back itself. */
  get takesBack(): boolean {
    return this.asked.has('onBackButton')
  }

  /** Called by the button, and for the page on top whenever the user steps back. */
  goBack(event: Event): void {
    if (this.takesBack) this.sendEvent('onBackButton', this.saveEvent(event))
    else history.back()
  }

  setBackText(text: string): void {
    this.backText = text
    if (this.backButton) this.drawBackButton(this.backButton)
  }

  showBackButton(isShown: boolean): void {
    if (isShown === (this.backButton !== undefined)) return
    this.backButton?.remove()
    this.backButton = undefined
    if (!isShown) return
    const only = platformOf(this.client) === 'md' ? ' bar-button-icon-only' : ''
    const words = `back-button disable-hover bar-button bar-button-default show-back-button${only}`
    this.backButton = create('button', words)
    this.backButton.setAttribute('aria-label', ownWords('Indietro'))
    this.drawBackButton(this.backButton)
    makePressable(this.backButton)
    // The button works even while other taps are ignored after a swipe.
    let lastTap = -Infinity
    this.backButton.addEventListener('click', (event) => {
      const isSecond = event.timeStamp - lastTap < (this.takesBack ? SECOND_TAP_WITHIN : SECOND_TAP)
      if (isSecond) return
      // Other ways back end here, too, and nobody takes them twice by mistake. Only taps have a count.
      if (event.isTrusted || event.detail > 0) lastTap = event.timeStamp
      this.goBack(event)
    })
    this.content.before(this.backButton)
  }

  showMenuButton(isShown: boolean): void {
    if (isShown === (this.menuButton !== undefined)) return
    this.menuButton?.remove()
    this.menuButton = undefined
    if (!isShown) return
    const icon = create('ion-icon')
    setIcon(this.client, icon, 'menu', 'back-button-icon')
    const words = 'disable-hover bar-button bar-button-default bar-button-menutoggle bar-button-icon-only'
    this.menuButton = create('button', words, create('span', 'button-inner', icon))
    this.menuButton.setAttribute('aria-label', 'Menu')
    makePressable(this.menuButton, (event) => {
      if (this.asked.has('onMenuButton')) this.sendEvent('onMenuButton', this.saveEvent(event))
      else this.findMenu()?.setVisible(true, true)
    })
    this.content.before(this.menuButton)
  }

  private drawBackButton(button: HTMLElement): void {
    const platform = platformOf(this.client)
    const names = hasNewerIcons(this.client) ? NEWER_ICONS : iconsOf(getIconSet(this.client))
    const { icon, text } = backLook(this.backText, platform, names)
    const inner = create('span', 'button-inner')
    if (icon) {
      const node = create('ion-icon')
      setIcon(this.client, node, icon, 'back-button-icon')
      inner.append(node)
    }
    if (platform === 'ios') inner.append(create('span', 'back-button-text', text))
    button.replaceChildren(inner)
  }

  private findMenu(): SideMenu | undefined {
    const menu = this.view.getElements().find((element) => 'setVisible' in element)
    return menu as unknown as SideMenu | undefined
  }
}

/** The icons of the back button: what a "<" and an "x" before its text show, and what Android shows without them. */
interface BackIcons {
  readonly arrow: string
  readonly cross: string
  readonly usual: string
}

const NEWER_ICONS: BackIcons = { arrow: 'chevron-back', cross: 'close', usual: 'chevron-back' }

const iconsOf = (set: string): BackIcons => ({
  arrow: 'ios-arrow-back',
  cross: `${set}-close`,
  usual: `${set}-arrow-back`,
})

/** A text that begins with "<" has an arrow before it, one with "x" a cross. Android shows the icon alone. */
function backLook(
  given: string,
  platform: Platform,
  { arrow, cross, usual }: BackIcons,
): { icon: string | undefined; text: string } {
  const hasCross = /^x( |$)/i.test(given)
  const hasArrow = platform === 'ios' && given.startsWith('<')
  const text = hasCross || hasArrow ? given.slice(1).trim() : given
  if (hasCross) return { icon: cross, text }
  if (hasArrow) return { icon: arrow, text }
  return { icon: platform === 'md' ? usual : undefined, text }
}
