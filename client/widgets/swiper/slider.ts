// Shows its children side by side, one or several at a time. The user turns them with a finger, or they turn by
// themselves. Until the library is loaded, the browser scrolls them.

import type { Swiper, SwiperOptions } from 'swiper/types'
import { nextTurn } from '../../../common/turns'
import { declareCommands, wantsLessMotion } from '../../widget'
import type { Element, ElementDescription, InsertEntry, PropertySet, TreeNode } from '../../widget'
import { Container, containerCommands } from '../base/container'
import { WrappedComponent } from '../kit/component'
import type { ComponentKind } from '../kit/component'
import { create } from '../kit/create'
import { SETTINGS } from './settings'

const commands = declareCommands<SliderWidget>(
  [
    'slideNext',
    'slidePrev',
    'slideTo',
    'update',
    'zoomIn',
    'zoomOut',
    'zoomToggle',
    'setMaxZoom',
    'startAutoplay',
    'stopAutoplay',
    'isAutoplayRunning',
  ],
  containerCommands,
)

/** Styles that the library sets itself. */
const OWN_STYLES = [
  'cursor',
  'opacity',
  'order',
  'transform',
  'transition-delay',
  'transition-duration',
  'z-index',
]

export class SliderWidget extends Container {
  private readonly wrapper = create('div', 'swiper-wrapper')
  private settings: SwiperOptions = {}
  private component!: WrappedComponent<Swiper, SwiperOptions>
  private hasNewSlides = false
  /** Calls that came before the library. */
  private readonly early: ((slider: Swiper) => void)[] = []
  /** The index of the slide to which the slider was last turned. */
  private index: number | undefined
  /** The slider would turn by itself, but nobody sees it. */
  private isResting = false
  /** The library's clock runs with every frame, also below other pages. So it stands still there. */
  private readonly sight = new IntersectionObserver(
    (entries) => this.rest(entries.at(-1)!.intersectionRatio === 0),
    { threshold: [0, 0.01] },
  )

  override get commands(): ReadonlySet<string> {
    return commands
  }

  protected override createNode(): HTMLElement {
    const node = create('div', 'swiper', this.wrapper)
    this.component = new WrappedComponent(node, this.kind(), {})
    return node
  }

  override build(description: ElementDescription): void {
    super.build(description)
    this.arrange()
  }

  override updateElement(props: PropertySet): void {
    this.purgeMyProp(props)
    const changes: SwiperOptions = {}
    for (const [name, setting] of SETTINGS) {
      if (!(name in props)) continue
      Object.assign(changes, setting(props[name] as never, { ...this.settings, ...changes }))
      delete props[name]
    }
    super.updateElement(props)
    Object.assign(this.settings, changes)
    if (Object.keys(changes).length > 0) this.component.set(changes)
  }

  protected override get ownEvents(): readonly string[] {
    return [...super.ownEvents, 'onChange', 'onDblclick']
  }

  override appendChildObject(_child: TreeNode, node: HTMLElement): void {
    node.classList.add('swiper-slide')
    this.wrapper.append(node)
    this.arrange()
  }

  override insertBefore(entry: InsertEntry): TreeNode | undefined {
    const child = super.insertBefore(entry)
    this.arrange()
    return child
  }

  override onRemoveChildObject(child: TreeNode): void {
    super.onRemoveChildObject(child)
    this.arrange()
  }

  /** The library leaves out hidden slides. */
  override takeVisibility(element: Element, isShown: boolean, child: TreeNode): boolean {
    this.arrange()
    return super.takeVisibility(element, isShown, child)
  }

  override close(firstLevel?: boolean, triggerAnimation?: boolean): void {
    this.sight.disconnect()
    this.component.close()
    super.close(firstLevel, triggerAnimation)
  }

  /** Tells the library once of all slides that were added, removed or moved in this turn. */
  private arrange(): void {
    if (this.hasNewSlides) return
    this.hasNewSlides = true
    nextTurn(() => {
      this.hasNewSlides = false
      const slider = this.component.current
      const shown = slider?.slides[slider.activeIndex]
      let index = slider?.realIndex ?? 0
      // In an endless loop the library changes the order of the nodes. This restores it.
      slider?.loopDestroy()
      const nodes = (this.elements ?? []).flatMap((child) => child.rootNodes())
      this.wrapper.append(...nodes)
      if (!slider) return
      // When slides before it have gone, the shown one stays.
      const place = this.settings.grid ? -1 : nodes.indexOf(shown!)
      const isMoved = place >= 0 && place < index
      if (isMoved) index = place
      slider.params.loop = this.isEndless()
      slider.loopCreate(index)
      slider.update()
      if (slider.params.loop) slider.slideToLoop(index, 0, false)
      else if (isMoved) slider.slideTo(index, 0)
    })
  }

  /** The library can't go round while all slides are in sight. */
  private isEndless(): boolean {
    const { settings, domObj, wrapper } = this
    const side = settings.direction === 'vertical' ? 'offsetHeight' : 'offsetWidth'
    const slides = [...wrapper.children] as HTMLElement[]
    return settings.loop === true && slides.reduce((sum, slide) => sum + slide[side], 0) > domObj[side]
  }

  // --- Commands ---

  /** The library hears of a slide only in the turn after the one in which it has come. */
  private run(call: (slider: Swiper) => void): void {
    const { current } = this.component
    if (!current) this.early.push(call)
    else if (this.hasNewSlides) nextTurn(() => this.run(call))
    else call(current)
  }

  slideNext(speed?: number): void {
    this.run((slider) => slider.slideNext(speed))
  }

  slidePrev(speed?: number): void {
    this.run((slider) => slider.slidePrev(speed))
  }

  slideTo(index: number, speed?: number): void {
    this.run((slider) => slider.slideToLoop(index, speed))
  }

  update(): void {
    this.run((slider) => slider.update())
  }

  zoomIn(): void {
    this.run(({ zoom }) => zoom.in())
  }

  zoomOut(): void {
    this.run(({ zoom }) => zoom.out())
  }

  zoomToggle(): void {
    this.run(({ zoom }) => zoom.toggle())
  }

  setMaxZoom(index: number, ratio: number): void {
    const slide = this.elements?.[index]?.getRootObject()
    slide?.querySelector('.swiper-zoom-container')?.setAttribute('data-swiper-zoom', String(ratio))
  }

  startAutoplay(): void {
    if (wantsLessMotion()) return
    this.run(({ autoplay }) => {
      autoplay.start()
      this.watch()
    })
  }

  stopAutoplay(): void {
    this.run(({ autoplay }) => {
      this.isResting = false
      autoplay.stop()
    })
  }

  isAutoplayRunning(cbId: unknown): void {
    this.sendResult(this.isResting || (this.component.current?.autoplay.running ?? false), cbId)
  }

  /** The observer tells at once whether the slider is seen, and then each change. */
  private watch(): void {
    this.sight.unobserve(this.domObj)
    this.sight.observe(this.domObj)
  }

  private rest(isUnseen: boolean): void {
    const autoplay = this.component.current?.autoplay
    if (!autoplay || isUnseen === this.isResting || (isUnseen && !autoplay.running)) return
    this.isResting = isUnseen
    if (isUnseen) autoplay.stop()
    else autoplay.start()
  }

  /** For a click on an enlarged picture, the event has the place in the picture's own pixels. */
  override saveEvent(event: Event): ReturnType<Container['saveEvent']> {
    const saved = super.saveEvent(event)
    const slider = this.component.current
    if (event.type !== 'click' || !slider?.zoom.enabled) return saved
    const image = slider.slides[slider.activeIndex]?.querySelector<HTMLImageElement>(
      '.swiper-zoom-container img',
    )
    if (!image) return saved
    const { offsetX, offsetY } = event as MouseEvent
    return Object.assign(saved, {
      imageX: Math.round((offsetX * image.naturalWidth) / image.width),
      imageY: Math.round((offsetY * image.naturalHeight) / image.height),
    })
  }

  private kind(): ComponentKind<Swiper, SwiperOptions> {
    return {
      load: async () => {
        const { createSlider } = await import('./library')
        return (node, settings) => {
          const slider = createSlider(node, {
            ...settings,
            loop: this.isEndless(),
            ...(this.index !== undefined && { initialSlide: this.index }),
            ...(wantsLessMotion() && { speed: 0, autoplay: false }),
          })
          this.isResting = false
          this.watch()
          slider.on('slideChange', () => this.report(slider))
          slider.on('doubleTap', (_, event) => {
            if (this.asked.has('onDblclick')) this.sendEvent('onDblclick', this.saveEvent(event))
          })
          for (const call of this.early.splice(0)) nextTurn(() => this.run(call))
          return slider
        }
      },
      destroy: (slider) => {
        const nodes = [this.domObj, ...slider.slides]
        const styles = nodes.map(({ style }) => style.cssText)
        const { grid, slidesPerView } = slider.params
        const sizes = slidesPerView === 'auto' ? [] : [slider.isHorizontal() ? 'width' : 'height']
        if ((grid?.rows ?? 1) > 1) sizes.push('height')
        slider.destroy(true, true)
        // The library takes all styles away, also those of the app.
        for (const [at, { style }] of nodes.entries()) {
          style.cssText = styles[at]!
          for (const name of at === 0 ? OWN_STYLES : [...OWN_STYLES, ...sizes]) style.removeProperty(name)
        }
        this.domObj.replaceChildren(this.wrapper)
      },
      live: {
        initialSlide: (slider, index) => slider.slideToLoop(index),
        allowTouchMove: (slider, isAllowed) => (slider.allowTouchMove = isAllowed ?? true),
      },
    }
  }

  private report({ realIndex, activeIndex, previousIndex }: Swiper): void {
    this.index = realIndex
    this.client.mainFrame.sendEvents([
      this.changeEvent('index', realIndex),
      ...this.eventIfAsked('onChange', { realIndex, activeIndex, previousIndex }),
    ])
  }
}
