// Holds the pages that the application side opens on top of each other. Tells it when the user wants to go back.

import { isShown, PRESSED } from '../../widget'
import type { AnimationDefinition, ElementDescription, InsertEntry, TreeNode } from '../../widget'
import { AltContainer } from '../base/altContainer'
import { backRoadOf } from '../kit/back'
import { focusBelow, overlaysOf } from '../kit/overlay'
import { IonModal } from './modal'
import { IonNavBar } from './navBar'
import { PAGE_TURNS } from './page'

/** Milliseconds after which taps count again, even if a slow phone is still turning the page. */
const LONGEST_TURN = 1000
/** What a page is called. Smaller headings, and those at the bottom, name only a part of it. */
const TITLES = ':is(.toolbar-title:not(:empty), h1, h2, h3, h4):not(ion-footer *)'

export class IonNavController extends AltContainer {
  /** What was pressed last on each page. */
  private readonly pressed = new WeakMap<Node, HTMLElement>()
  private readonly goBack = (event: PopStateEvent): void => {
    const bar = this.frontBar()
    const dialog = this.frontDialog()
    if (bar?.takesBack) {
      bar.goBack(event)
    } else if (dialog && !dialog.isOnStack) {
      dialog.askToClose()
    } else {
      this.sendEvent('onBack', {})
      return
    }
    // The page stays open, so there must be another step that leads back from it.
    backRoadOf(this.client).addStep()
  }
  private readonly swipeEdge = (side: 'left' | 'right'): void => {
    // While a question is open, its page stays.
    if (overlaysOf(this.client).every(({ options }) => options.isScreen))
      this.sendEvent('onEdgeSwipe', { side })
  }

  protected override createNode(): HTMLElement {
    const node = document.createElement('nav-pages')
    const notePress = ({ target }: Event): void => {
      const page = [...node.children].find((child) => child.contains(target as Node))
      const at = target as Element
      const pressed = at.closest<HTMLElement>(PRESSED) ?? at.closest('.item')?.querySelector(PRESSED)
      if (page && pressed) this.pressed.set(page, pressed)
    }
    node.addEventListener('click', notePress, true)
    return node
  }

  override build(description: ElementDescription): void {
    super.build(description)
    backRoadOf(this.client).turnPage = this.goBack
    this.client.mainFrame.edgeGesture = this.swipeEdge
  }

  override close(firstLevel?: boolean, triggerAnimation?: boolean): void {
    const road = backRoadOf(this.client)
    const { mainFrame } = this.client
    // Another controller may handle steps back by now.
    if (road.turnPage === this.goBack) road.turnPage = undefined
    if (mainFrame.edgeGesture === this.swipeEdge) mainFrame.edgeGesture = undefined
    super.close(firstLevel, triggerAnimation)
  }

  /** The step that the app has just added leads back from this page, and not from a popover that opens on it. */
  override insertBefore(entry: InsertEntry): TreeNode | undefined {
    backRoadOf(this.client).takeNewStep()
    return super.insertBefore(entry)
  }

  /** A tap that was meant for the old page must not reach the new one, nor open it once more from what still shows of the old. */
  override turn(from: number, to: number, animation: AnimationDefinition): boolean {
    const isTurning = super.turn(from, to, animation)
    if (isTurning) this.client.mainFrame.preventClick(LONGEST_TURN)
    this.tellTabs()
    return isTurning
  }

  override showSelected(): void {
    super.showSelected()
    this.tellTabs()
  }

  private tellTabs(): void {
    this.domObj.dispatchEvent(new Event(PAGE_TURNS, { bubbles: true }))
  }

  /**
   * What had the focus went away with its page. A screen reader now says where its user is, and reads on from there: on a
   * page to which he has come back, from what he had pressed.
   */
  protected override onTurned(): void {
    const { client, domObj } = this
    if (client.mainFrame.isClickPrevented()) client.mainFrame.preventClick()
    const { activeElement } = document
    const page = this.pageNode(this.selectedPage ?? 0)
    if (page) wake(page)
    const isCovered = overlaysOf(client).length > 0
    const isLost = activeElement === document.body || domObj.contains(activeElement) || isCovered
    if (!page || !isLost || page.contains(activeElement)) return
    const pressed = this.pressed.get(page)
    const title = [...page.querySelectorAll<HTMLElement>(TITLES)].find(isShown)
    const place = pressed && isShown(pressed) ? pressed : (title ?? page.querySelector('button'))
    if (!place) return
    if (place === title) title.tabIndex = -1
    focusBelow(client, place)
  }

  /** The bar of the dialog on top, or else of the page. */
  private frontBar(): IonNavBar | undefined {
    const front = this.frontDialog()?.view ?? this.elements?.[this.selectedPage ?? 0]
    return front?.getElements(IonNavBar)[0]
  }

  private frontDialog(): IonModal | undefined {
    return this.client.mainFrame.views
      .map(({ dialog }) => dialog)
      .findLast((dialog): dialog is IonModal => dialog instanceof IonModal && !dialog.isLeaving)
  }
}

/**
 * Chromium sometimes goes on taking a page as inert, as it was below the menu, when somebody steps back while the next one is
 * still coming. Any change of the page's own style ends that, and this one isn't seen.
 */
function wake(page: HTMLElement): void {
  page.style.order = '1'
  page.style.order = ''
}
