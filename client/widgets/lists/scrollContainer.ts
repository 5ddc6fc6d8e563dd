// Scrolls its content by the browser's means. Pages stop at their edges, and pulling the content down can renew it.

import { listWidgets } from '../../../common/widgets/lists'
import { declareCommands, declareProperties, onDrag } from '../../widget'
import type { ElementDescription, PropertyTable, TreeNode } from '../../widget'
import { Container, containerCommands } from '../base/container'
import { create } from '../kit/create'
import { givenRecord } from '../kit/givenRecord'
import { rowProperties } from '../kit/tableWidgets'

/**
 * The names come on top of containerCommands, and each new one is a method of the class below, so
 * a renamed method needs its entry changed too.
 */
const commands = declareCommands<ScrollContainer>(
  [
    'scrollTo',
    'nextPage',
    'prevPage',
    'goToPage',
    'refreshScroll',
    'showPullTemplate',
    'hidePullTemplate',
    'showRevealTemplate',
    'hideRevealTemplate',
  ],
  containerCommands,
)

const properties = declareProperties<ScrollContainer>({
  ...rowProperties(listWidgets.ScrollContainer),
  // What is in it always stands as it scrolls.
  layout: () => undefined,
  scrollOptions: (box, options: unknown) => box.setDistances(options),
  showScrollbar: ({ domObj }, isShown: unknown) =>
    domObj.classList.toggle('scroll-container--bars', isShown === true),
  // Any truthy value turns the page class on, but only a string is kept as a selector. With true,
  // pages stays empty, and step and goToPage count in container sizes.
  snap: (box, pages: unknown) => {
    box.pages = typeof pages === 'string' ? pages : ''
    box.domObj.classList.toggle('scroll-container--pages', Boolean(pages))
  },
  // The comparison is strict, so at most one of the three classes stands, and any value but the
  // numbers 1, 2 and 3 clears them all.
  scrollDirection({ domObj }, direction: unknown) {
    for (const one of [1, 2, 3]) domObj.classList.toggle(`scroll-container--${one}`, one === direction)
  },
})

/**
 * A downward drag from the top edge moves the content and shows the pull template past
 * revealOffset. Letting go beyond refreshOffset keeps the template standing and sends
 * onPullRefresh; until hidePullTemplate runs, no further pull starts. Paging is separate: step
 * finds the current page and goToPage does the scrolling.
 */
export class ScrollContainer extends Container {
  /** A selector of what stands on a page of its own. */
  pages = ''
  private readonly content = create('div', 'scroll-container__view')
  /** Short content must reach low enough, too, to leave the template above it. */
  private readonly height = create('div', 'scroll-container__height')
  /**
   * Both distances are compared with the way of the pointer, not of the content, which moves half
   * as far: at 20 the template appears once the content is 10px down.
   */
  private revealOffset = 20
  private refreshOffset = 60
  private stopListening: (() => void) | undefined

  override get commands(): ReadonlySet<string> {
    return commands
  }

  override get properties(): PropertyTable {
    return properties
  }

  override get scroller(): HTMLElement {
    return this.content
  }

  /**
   * The height node is connected only after a reveal template has been appended, so other
   * containers report nothing here.
   */
  override get above(): HTMLElement | undefined {
    return this.height.isConnected ? this.height : undefined
  }

  protected override get ownEvents(): readonly string[] {
    return [...super.ownEvents, 'onPullRefresh']
  }

  protected override createNode(): HTMLElement {
    this.content.tabIndex = 0
    return create('div', 'scroll-container', this.content)
  }

  override build(description: ElementDescription): void {
    super.build(description)
    this.stopListening = onDrag(this.client, this.content, {
      axis: 'y',
      // The comparison with false matters: without a pull template the chain gives undefined, and
      // the drag is left to the browser.
      start: ({ dy }) =>
        dy > 0 &&
        this.content.scrollTop <= 0 &&
        this.pullTemplate?.classList.contains('refreshing') === false,
      move: ({ dy }) => this.pull(dy),
      end: ({ dy }) => this.release(dy),
    })
  }

  /** The template lies over the content, which moves below it. */
  override appendChildObject(_child: TreeNode, node: HTMLElement): void {
    ;(node.classList.contains('pulltemplate') ? this.domObj : this.content).append(node)
    if (!node.classList.contains('revealtemplate')) return
    // Appending again moves this one node, so it stays behind a reveal template that comes later.
    this.content.append(this.height)
    // On a tab that nobody has opened it has no height yet.
    const appearance = new ResizeObserver(() => {
      if (node.offsetHeight === 0) return
      // Stopping after the first real height keeps later changes of size from moving a reader who
      // has scrolled on.
      appearance.disconnect()
      this.hideRevealTemplate()
    })
    appearance.observe(node)
  }

  override close(firstLevel?: boolean, triggerAnimation?: boolean): void {
    this.stopListening?.()
    super.close(firstLevel, triggerAnimation)
  }

  setDistances(given: unknown): void {
    const options = givenRecord(given)
    if (!options) return
    // Zero, a missing value and text that is no number all keep the distance set before: {
    // revealOffset: 0 } leaves 20.
    this.revealOffset = Number(options.revealOffset) || this.revealOffset
    this.refreshOffset = Number(options.refreshOffset) || this.refreshOffset
  }

  scrollTo(elementId: string): void {
    const element = this.client.eleMap.get(elementId)
    if (element && 'getRootObject' in element)
      (element as Container).getRootObject().scrollIntoView({ behavior: 'smooth', block: 'start' })
  }

  nextPage(): void {
    this.step(1)
  }

  prevPage(): void {
    this.step(-1)
  }

  /**
   * With page nodes the greater of x and y is the index, so (2, 0) and (0, 2) both lead to the
   * third. Without a node at that index it counts in container sizes: at a width of 300, (2, 0)
   * scrolls to left 600.
   */
  goToPage(x: number, y: number): void {
    const { clientHeight, clientWidth } = this.content
    const page = this.pageNodes()[Math.max(x, y)]
    if (page) this.content.scrollBy({ ...this.wayTo(page), behavior: 'smooth' })
    else this.content.scrollTo({ left: x * clientWidth, top: y * clientHeight, behavior: 'smooth' })
  }

  /** The browser measures the content by itself. */
  refreshScroll(): void {}

  showPullTemplate(): void {
    this.pullTemplate?.classList.add('visible')
  }

  /**
   * Removing 'refreshing' is what lets the next pull start.
   */
  hidePullTemplate(): void {
    this.pullTemplate?.classList.remove('visible', 'refreshing')
    this.content.style.translate = ''
  }

  showRevealTemplate(): void {
    this.content.scrollTo({ top: 0, behavior: 'smooth' })
  }

  hideRevealTemplate(): void {
    const template = this.content.querySelector<HTMLElement>('.revealtemplate')
    if (template) this.content.scrollTop = template.offsetHeight
  }

  /**
   * Only a direct child counts, so the template of a container nested in the content is not taken
   * for this one's.
   */
  private get pullTemplate(): HTMLElement | null {
    return this.domObj.querySelector<HTMLElement>(':scope > .pulltemplate')
  }

  private pageNodes(): HTMLElement[] {
    return this.pages ? [...this.content.querySelectorAll<HTMLElement>(this.pages)] : []
  }

  /**
   * Measured from the current scroll position, so it suits scrollBy and not scrollTo. Pages
   * already passed give negative values.
   */
  private wayTo(page: HTMLElement): { left: number; top: number } {
    const [from, to] = [this.content.getBoundingClientRect(), page.getBoundingClientRect()]
    return { left: to.left - from.left, top: to.top - from.top }
  }

  /** Pages of their own may be smaller than the container, which then shows several. */
  private step(by: number): void {
    const { clientHeight, clientWidth, scrollLeft, scrollTop, scrollWidth } = this.content
    const ways = this.pageNodes()
      .map((page) => this.wayTo(page))
      .map(({ left, top }) => Math.hypot(left, top))
    if (ways.length > 0) {
      // The page nearest to the top left corner is the current one, and of equally near ones the
      // last. Distances 300, 0, 300 give index 1, so nextPage goes to 2. The result is kept within
      // the list.
      const next = ways.lastIndexOf(Math.min(...ways)) + by
      this.goToPage(Math.max(0, Math.min(ways.length - 1, next)), 0)
      return
    }
    const isWide = scrollWidth > clientWidth
    // At a width of 300 and scrollLeft 340 the current page is 1, so nextPage asks for 2. Only the
    // lower end is limited here, as the browser stops at the far one.
    const page = Math.round(isWide ? scrollLeft / clientWidth : scrollTop / clientHeight) + by
    this.goToPage(isWide ? Math.max(0, page) : 0, isWide ? 0 : Math.max(0, page))
  }

  private pull(way: number): void {
    this.content.style.translate = `0 ${Math.max(0, way / 2)}px`
    this.pullTemplate?.classList.toggle('visible', way > this.revealOffset)
  }

  /** The template stays until the app hides it. */
  private release(way: number): void {
    // With refreshOffset 60, a way of 60 still springs back and 61 refreshes.
    if (way <= this.refreshOffset) {
      this.hidePullTemplate()
      return
    }
    const template = this.pullTemplate
    template?.classList.add('refreshing')
    this.content.style.translate = `0 ${template?.offsetHeight ?? 0}px`
    this.sendEvent('onPullRefresh')
  }
}
