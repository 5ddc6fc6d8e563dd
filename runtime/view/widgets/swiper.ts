import type { Reports } from '../../../common/widgetTable'
import { askClient, callClient } from '../clientMethods'
import { Container } from './container'

/** Indexes of slides. In an endless loop only `realIndex` counts the children. */
export interface SlideChange {
  realIndex: number
  activeIndex: number
  previousIndex: number
}

/** Shows its children one after the other, or several side by side. */
export class Swiper extends Container {
  static override readonly reports: Reports<keyof Swiper> = { ...Container.reports, index: 'state' }

  /** Of the slide that is shown, from 0. */
  index?: number
  pagination?: 'none' | 'bullets' | 'dynbullets' | 'fraction' | 'progressbar'
  navigation?: boolean
  scrollbar?: boolean
  vertical?: boolean
  /** In pixels. */
  spaceBetween?: number
  /** 0 lets each slide have its own width. */
  slidesPerView?: number
  slidesPerColumn?: number
  slidesPerGroup?: number
  centeredSlides?: boolean
  /** Slides stop wherever the user lets them go. */
  freeMode?: boolean
  slideToClickedSlide?: boolean
  mousewheel?: boolean | object
  keyboard?: boolean
  grabCursor?: boolean
  loop?: boolean
  effect?: 'slide' | 'fade' | 'cube' | 'coverflow' | 'flip' | 'creative' | 'cards'
  /** Milliseconds after which the next slide comes by itself; 0 for never. */
  autoPlayDelay?: number
  autoHeight?: boolean
  zoom?: boolean | object
  /** Settings that apply from a width of the page on, by that width. */
  breakpoints?: object
  /** Further settings of the slider's library. */
  options?: object | string

  onChange?(change: SlideChange, element: this): unknown

  /** `speed`: milliseconds of the movement. */
  slideNext(speed?: number): void {
    callClient(this, 'slideNext', [speed])
  }

  slidePrev(speed?: number): void {
    callClient(this, 'slidePrev', [speed])
  }

  slideTo(index: number, speed?: number): void {
    callClient(this, 'slideTo', [index, speed])
  }

  /** Measures the slides again. */
  update(): void {
    callClient(this, 'update')
  }

  zoomIn(): void {
    callClient(this, 'zoomIn')
  }

  zoomOut(): void {
    callClient(this, 'zoomOut')
  }

  zoomToggle(): void {
    callClient(this, 'zoomToggle')
  }

  setMaxZoom(index: number, ratio: number): void {
    callClient(this, 'setMaxZoom', [index, ratio])
  }

  startAutoplay(): void {
    callClient(this, 'startAutoplay')
  }

  stopAutoplay(): void {
    callClient(this, 'stopAutoplay')
  }

  isAutoplayRunning(): Promise<boolean> {
    return askClient(this, 'isAutoplayRunning')
  }
}
