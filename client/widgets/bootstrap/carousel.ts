// Slides of which one is shown. The browser moves them under the finger and stops at the next one.

import { bootstrapWidgets } from '../../../common/widgets/bootstrap'
import { declareProperties, wantsLessMotion } from '../../widget'
import type { Element, ElementDescription, PropertyTable, TreeNode } from '../../widget'
import { create } from '../kit/create'
import { fromRow, rowProperties } from '../kit/tableWidgets'
import { createIcon } from './icons'
import { ownWords } from '../kit/ownWords'

/** Milliseconds for which a slide is shown, and after which the slides stand still. */
const USUAL_INTERVAL = 5000
const STILL = 80

const properties = declareProperties<BSCarousel>({
  ...rowProperties(bootstrapWidgets.BSCarousel),
  controls: (carousel, isShown: unknown) => carousel.showControls(isShown === true),
  indicators: (carousel, isShown: unknown) => {
    if (isShown === true) carousel.domObj.append(carousel.dots)
    else carousel.dots.remove()
  },
  interval: (carousel, interval: unknown) => carousel.showEachFor(Number(interval) || USUAL_INTERVAL),
  wrap: (carousel, wraps: unknown) => (carousel.wraps = wraps !== false),
  keyboard: (carousel, hasKeys: unknown) => (carousel.hasKeys = hasKeys !== false),
  autoStart: (carousel, starts: unknown) => {
    if (starts === true) carousel.cycle()
  },
})

export class BSCarousel extends fromRow(bootstrapWidgets.BSCarousel) {
  wraps = true
  hasKeys = true
  readonly dots = create('ol', 'carousel-indicators')
  private readonly slides = create('div', 'carousel-inner')
  private readonly controls = [
    this.createControl('left', ownWords('Precedente', 'Previous')),
    this.createControl('right', ownWords('Successiva', 'Next')),
  ]
  private page = 0
  private interval = USUAL_INTERVAL
  private timer: ReturnType<typeof setInterval> | undefined
  /** The mouse is over the slides, or a finger on them. */
  private isPointedAt = false
  private settling: ReturnType<typeof setTimeout> | undefined
  /** Where to go once the slides are seen. Before, they have no places. */
  private wanted: number | undefined
  private readonly sizes = new ResizeObserver(() => {
    // Browsers tell at first of slides that aren't seen, too.
    if (this.wanted !== undefined && this.slides.clientWidth > 0) this.goto(this.wanted, 'instant')
  })

  override get properties(): PropertyTable {
    return properties
  }

  override get commands(): ReadonlySet<string> {
    return new Set([...super.commands, ...Object.keys(bootstrapWidgets.BSCarousel.methods)])
  }

  protected override get ownEvents(): readonly string[] {
    return [...super.ownEvents, 'onChangePage']
  }

  protected override createNode(description: ElementDescription): HTMLElement {
    const node = super.createNode(description)
    node.role = 'group'
    node.setAttribute('aria-roledescription', 'carousel')
    node.append(this.slides)
    this.slides.tabIndex = 0
    this.sizes.observe(this.slides)
    this.slides.addEventListener('scroll', () => {
      // A slide that somebody has turned to is shown as long as the others.
      if (this.timer !== undefined) this.cycle()
      clearTimeout(this.settling)
      this.settling = setTimeout(() => this.note(), STILL)
    })
    node.addEventListener('keydown', (event) => this.onKey(event))
    node.addEventListener('pointerenter', () => (this.isPointedAt = true))
    node.addEventListener('pointerleave', () => (this.isPointedAt = false))
    return node
  }

  override get scroller(): HTMLElement {
    return this.slides
  }

  override appendChildObject(_child: TreeNode, node: HTMLElement): void {
    node.classList.add('item')
    // The set's sheet must reach slides that are pictures or other widgets from elsewhere.
    if (!node.hasAttribute('kit')) node.setAttribute('kit', 'bootstrap')
    this.slides.append(node)
    this.showDots()
  }

  override takeVisibility(slide: Element, isShown: boolean, child: TreeNode): boolean {
    setTimeout(() => this.note())
    return super.takeVisibility(slide, isShown, child)
  }

  override onRemoveChildObject(child: TreeNode): void {
    super.onRemoveChildObject(child)
    setTimeout(() => this.note())
  }

  override close(firstLevel?: boolean, triggerAnimation?: boolean): void {
    this.pause()
    clearTimeout(this.settling)
    this.sizes.disconnect()
    super.close(firstLevel, triggerAnimation)
  }

  showControls(areShown: boolean): void {
    for (const control of this.controls)
      if (areShown) this.domObj.append(control)
      else control.remove()
  }

  next(): void {
    this.turn(1)
  }

  prev(): void {
    this.turn(-1)
  }

  goto(given: unknown, behavior: ScrollBehavior = wantsLessMotion() ? 'instant' : 'smooth'): void {
    const page = Number(given) || 0
    const { clientWidth } = this.slides
    this.wanted = clientWidth === 0 ? page : undefined
    if (clientWidth === 0) {
      // They may be seen again before the observer has noticed that they weren't.
      this.sizes.disconnect()
      this.sizes.observe(this.slides)
    }
    const place = this.shown.filter((other) => other < page).length
    this.slides.scrollTo({ left: place * clientWidth, behavior })
  }

  /** The slides wait while somebody reads or uses them. */
  cycle(): void {
    this.pause()
    this.timer = setInterval(() => {
      // After a tap, the focus stays, and browsers take the finger for a mouse that is still there.
      if (!this.isPointedAt && !this.domObj.querySelector(':focus-visible')) this.next()
    }, this.interval)
  }

  pause(): void {
    clearInterval(this.timer)
    this.timer = undefined
  }

  showEachFor(interval: number): void {
    this.interval = interval
    if (this.timer !== undefined) this.cycle()
  }

  private turn(step: number): void {
    const { shown } = this
    const wanted = shown.indexOf(this.page) + step
    const page = this.wraps ? shown.at(wanted % shown.length) : shown[wanted]
    if (page !== undefined) this.goto(page)
  }

  /** The numbers of the slides that aren't hidden. */
  private get shown(): number[] {
    const slides = [...this.slides.children] as HTMLElement[]
    return slides.flatMap((slide, at) => (slide.style.display === 'none' ? [] : [at]))
  }

  /** The slides stand still. */
  private note(): void {
    const { clientWidth, scrollLeft } = this.slides
    const page = clientWidth > 0 ? (this.shown[Math.round(scrollLeft / clientWidth)] ?? 0) : this.page
    const direction = page > this.page ? 'left' : 'right'
    const isNew = page !== this.page
    this.page = page
    this.showDots()
    if (isNew) this.client.mainFrame.sendEvents(this.eventIfAsked('onChangePage', { direction, page }))
  }

  private showDots(): void {
    const { dots, page, slides } = this
    while (dots.children.length > slides.children.length) dots.lastElementChild!.remove()
    for (let at = dots.children.length; at < slides.children.length; at++) {
      const button = create('button')
      button.ariaLabel = String(at + 1)
      button.addEventListener('click', () => this.goto(at))
      dots.append(create('li', '', button))
    }
    const { shown } = this
    for (const [at, dot] of ([...dots.children] as HTMLElement[]).entries()) {
      dot.style.display = shown.includes(at) ? '' : 'none'
      dot.classList.toggle('active', at === page)
      dot.firstElementChild!.ariaCurrent = at === page ? 'true' : null
    }
  }

  private onKey(event: KeyboardEvent): void {
    const step = { ArrowLeft: -1, ArrowRight: 1 }[event.key]
    // In a field the arrows move the cursor.
    const isInField = (event.target as HTMLElement).matches('input, select, textarea, [contenteditable=true]')
    if (!step || !this.hasKeys || isInField) return
    event.preventDefault()
    this.turn(step)
  }

  private createControl(side: 'left' | 'right', name: string): HTMLElement {
    const control = create('button', `carousel-control ${side}`, createIcon(`chevron-${side}`))
    control.ariaLabel = name
    control.addEventListener('click', () => this.turn(side === 'left' ? -1 : 1))
    return control
  }
}
