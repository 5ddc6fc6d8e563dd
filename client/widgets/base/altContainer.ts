// Shows one of its children, the pages, at a time. The application side chooses the page. The user can also turn pages
// with a finger, if the design allows it.

import type { AnimationDefinition, AnimationTrigger } from '../../../common/animations'
import type { Happening } from '../../animation/triggers'
import type { ElementDescription, InsertEntry } from '../../element/description'
import type { Element, TreeNode } from '../../element/element'
import { declareProperties } from '../../element/properties'
import type { PropertyTable } from '../../element/properties'
import { nextTurn } from '../../../common/turns'
import { knownEasing } from '../../browser/motion'
import { Container } from './container'
import { changePages } from './pageChanges'
import { watchSwipes } from './pageSwipe'

const DURATION = 250
/** How far pages must be pulled to turn, as a part of the container's size. */
const ENOUGH = 0.2

const properties = declareProperties<AltContainer>({
  selectedPage: (pages, value: unknown) => pages.select(value),
})

export class AltContainer extends Container {
  /** The index of the page that is shown. Undefined before the first selection. */
  selectedPage: number | undefined
  /** Ends a running page change at once. */
  endChange: (() => void) | undefined
  private stopSwipes: (() => void) | undefined
  /** It shows or hides pages itself. */
  private isTurning = false
  /** Elements that were hidden with their page, and will appear with it again. */
  private readonly hidden = new WeakSet<TreeNode>()

  override get properties(): PropertyTable {
    return properties
  }

  /** The children of which one is shown. Their numbers count nothing else. */
  get pages(): readonly TreeNode[] {
    return this.elements ?? []
  }

  override build(description: ElementDescription): void {
    const { selectedPage } = description
    super.build(description)
    // Before this there were no pages, so none can be selected.
    this.selectedPage = undefined
    if (selectedPage !== undefined) this.select(selectedPage)
  }

  protected override get ownEvents(): readonly string[] {
    return [...super.ownEvents, 'onChangePage']
  }

  /** Selects a page. Anything but a number means the first one. */
  select(value: unknown): void {
    const page = Number.parseInt(String(value), 10) || 0
    const oldPage = this.selectedPage
    if (page === oldPage) return
    this.selectedPage = page
    const animation = this.animations?.find(({ trigger }) => trigger === 'change')
    const isSeen = oldPage !== undefined && animation && this.animate !== false
    if (!isSeen || !this.turn(oldPage, page, animation)) {
      this.showSelected()
      if (oldPage !== undefined) this.onTurned()
    }
    if (this.asked.has('onChangePage')) this.sendEvent('onChangePage', { oldPage, newPage: page })
  }

  /** The user has turned to this page. */
  takeTurn(oldPage: number, newPage: number): void {
    this.selectedPage = newPage
    this.client.mainFrame.sendEvents([
      this.changeEvent('selectedPage', newPage),
      { obj: this.id, id: 'onChangePage', content: { oldPage, newPage } },
    ])
  }

  /** Shows the change from one page to another. False when one of them has no single node that could be moved. */
  turn(from: number, to: number, animation: AnimationDefinition): boolean {
    const [leaving, arriving] = [this.pageNode(from), this.pageNode(to)]
    if (!leaving || !arriving) return false
    this.endChange?.()
    for (const index of [from, to]) this.showPage(this.pages[index]!, true)
    const [earlier, later] = to > from ? [leaving, arriving] : [arriving, leaving]
    const { duration = DURATION, easing = '' } = animation
    this.endChange = changePages(
      { earlier, later, holder: this.domObj },
      { type: changeType(animation), isBack: to < from, duration, easing: knownEasing(easing) ?? 'ease' },
      () => {
        this.endChange = undefined
        this.showSelected()
        this.onTurned()
        this.onEndAnimation(0, true, false, animation.id)
      },
    )
    // The page has been measured now. Earlier, this would make the browser work out its styles once more.
    const focused = document.activeElement
    if (focused instanceof HTMLElement && (leaving.contains(focused) || arriving.contains(focused)))
      focused.blur()
    return true
  }

  /** The number of the page to which a finger turns. There may be no such page. */
  nextPage(from: number, isBack: boolean): number {
    return from + (isBack ? -1 : 1)
  }

  /**
   * Whether a finger that lifts has turned the page. `part`: how much of the container's size it has moved towards the other
   * page. `speed`: in the same direction, in pixels in a millisecond.
   */
  isEnough(part: number, _speed: number): boolean {
    return part > ENOUGH
  }

  /** Another page has taken the place of the one before. */
  protected onTurned(): void {}

  /** The only node of a page, which can be moved. */
  pageNode(index: number): HTMLElement | undefined {
    const nodes = this.pages[index]?.rootNodes() ?? []
    return nodes.length === 1 ? nodes[0] : undefined
  }

  showSelected(): void {
    this.endChange?.()
    for (const [index, page] of this.pages.entries()) this.showPage(page, index === this.selectedPage)
  }

  showPage(page: TreeNode, isShown: boolean): void {
    this.isTurning = true
    if ('updateElement' in page) page.updateElement({ visible: isShown })
    // Elements that the application side has hidden stay hidden.
    else this.showWithPage(page, isShown)
    this.isTurning = false
  }

  /** A page comes with its selection alone, and what the application side shows on it comes with the page. */
  override takeVisibility(element: Element, isShown: boolean, page: TreeNode): boolean {
    const { hidden, isTurning, selectedPage } = this
    if (isTurning || element.visible || selectedPage === undefined) return isShown
    const place = this.pages.indexOf(page)
    if (place < 0 || place === selectedPage) return isShown
    if (page !== element && isShown) hidden.add(element)
    else hidden.delete(element)
    return false
  }

  private showWithPage(element: TreeNode, isShown: boolean): void {
    if (!('updateElement' in element)) for (const child of element.elements) this.showWithPage(child, isShown)
    else if (isShown) {
      if (this.hidden.delete(element)) element.updateElement({ visible: true })
    } else if (element.visible !== false) {
      this.hidden.add(element)
      element.updateElement({ visible: false })
    }
  }

  /** The same page stays selected, whatever is inserted before it. The application side counts in the same way. */
  override insertBefore(entry: InsertEntry): TreeNode | undefined {
    const selected = this.pages[this.selectedPage ?? -1]
    const page = super.insertBefore(entry)
    const index = page ? this.pages.indexOf(page) : -1
    if (!page || index < 0) return page
    if (selected) this.selectedPage = this.pages.indexOf(selected)
    this.showPage(page, index === this.selectedPage)
    // The page with the selected number had gone, and now another one has moved there.
    const next = this.pages[this.selectedPage ?? -1]
    if (!selected && next) this.showPage(next, true)
    return page
  }

  override onRemoveChildObject(page: TreeNode): void {
    const { selectedPage } = this
    const index = this.pages.indexOf(page)
    if (selectedPage === undefined || index < 0) return
    this.endChange?.()
    if (index < selectedPage) this.selectedPage = selectedPage - 1
    // The next page is shown once this one has left the list.
    else if (index === selectedPage) nextTurn(() => this.domObj.isConnected && this.showSelected())
  }

  /** These animations belong to the pages, not to the container. */
  override addTrigger(trigger: AnimationTrigger): void {
    if (trigger !== 'change' && trigger !== 'swipe') super.addTrigger(trigger)
  }

  override attachAnimations(definitions: readonly unknown[]): void {
    super.attachAnimations(definitions)
    const swipe = this.animations?.find(({ trigger }) => trigger === 'swipe')
    this.stopSwipes?.()
    this.stopSwipes = swipe && watchSwipes(this, swipe)
  }

  override onAnimationTrigger(trigger: AnimationTrigger, happening: Happening = {}): void {
    const flip = this.animations?.find(
      (definition) => definition.trigger === 'hover' && definition.type === 'flip',
    )
    if (trigger === 'change') happening.onEnd?.()
    else if (trigger === 'hover' && flip) this.flip(flip, happening.isBack ? -1 : 1)
    else super.onAnimationTrigger(trigger, happening)
  }

  override close(firstLevel?: boolean, triggerAnimation?: boolean): void {
    this.stopSwipes?.()
    super.close(firstLevel, triggerAnimation)
  }

  private flip(animation: AnimationDefinition, step: number): void {
    const { selectedPage: from = 0 } = this
    const to = from + step
    if (this.animate === false || !this.pages[to]) return
    this.takeTurn(from, to)
    if (!this.turn(from, to, animation)) this.showSelected()
  }
}

function changeType({ type, from, rotation }: AnimationDefinition): string {
  if (type === 'slide' && (from === 'top' || from === 'bottom')) return 'vertical'
  return type === 'flip' && rotation === 'vertical' ? 'vflip' : type
}
