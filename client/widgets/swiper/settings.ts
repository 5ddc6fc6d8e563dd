// The library's names for the slider's properties.

import type { PaginationOptions, SwiperOptions } from 'swiper/types'
import { givenRecord } from '../kit/givenRecord'

/**
 * Translates the slider's properties into options of the library. Each entry takes a property's
 * value and the options so far, and returns a part to be merged into them, not the whole.
 * Navigation, pagination and scrollbar read the earlier options to keep details given there, so
 * for them the order of application matters. The value is typed `never` so that functions with
 * different parameters fit into one map.
 */
type Setting = (value: never, before: SwiperOptions) => SwiperOptions

const PAGINATIONS: ReadonlyMap<unknown, PaginationOptions> = new Map<unknown, PaginationOptions>([
  ['dynbullets', { type: 'bullets', dynamicBullets: true }],
  ['bullets', { type: 'bullets' }],
  ['fraction', { type: 'fraction' }],
  ['progressbar', { type: 'progressbar' }],
])

/**
 * A mere true or false holds no details to keep.
 */
const withOthers = <T extends object>(value: T | boolean | undefined): T | undefined =>
  typeof value === 'object' ? value : undefined

export const SETTINGS: ReadonlyMap<string, Setting> = new Map<string, Setting>(
  Object.entries({
    options: (value: SwiperOptions | string) => givenRecord(value) ?? {},
    navigation: (isShown: boolean, { navigation }: SwiperOptions) => ({
      navigation: isShown && { enabled: true, ...withOthers(navigation) },
    }),
    pagination: (kind: string, { pagination }: SwiperOptions) => {
      const chosen = PAGINATIONS.get(kind)
      // Later spreads win: earlier options may override `clickable`, but not the chosen kind. An
      // unknown kind switches the pagination off.
      return {
        pagination: chosen ? { clickable: true, ...withOthers(pagination), ...chosen, enabled: true } : false,
      }
    },
    scrollbar: (isShown: boolean, { scrollbar }: SwiperOptions) => ({
      scrollbar: isShown && {
        draggable: true,
        snapOnRelease: true,
        ...withOthers(scrollbar),
        enabled: true,
      },
    }),
    vertical: (isVertical: boolean) => ({ direction: isVertical ? 'vertical' : 'horizontal' }),
    spaceBetween: (spaceBetween: number) => ({ spaceBetween }),
    // 0 or a missing count becomes "auto", where the slides' own widths decide.
    slidesPerView: (count: number) => ({ slidesPerView: count || 'auto' }),
    slidesPerColumn: (rows: number) => ({ grid: { rows } }),
    slidesPerGroup: (slidesPerGroup: number) => ({ slidesPerGroup }),
    centeredSlides: (centeredSlides: boolean) => ({ centeredSlides }),
    freeMode: (freeMode: boolean) => ({ freeMode }),
    slideToClickedSlide: (slideToClickedSlide: boolean) => ({ slideToClickedSlide }),
    mousewheel: (mousewheel: SwiperOptions['mousewheel']) => ({ mousewheel }),
    keyboard: (enabled: boolean) => ({ keyboard: { enabled } }),
    grabCursor: (grabCursor: boolean) => ({ grabCursor }),
    loop: (loop: boolean) => ({ loop }),
    effect: (effect: SwiperOptions['effect']) => ({ effect }),
    // A delay of 0 turns autoplay off instead of turning without a pause.
    autoPlayDelay: (delay: number) => ({ autoplay: delay ? { delay } : false }),
    autoHeight: (autoHeight: boolean) => ({ autoHeight }),
    zoom: (zoom: SwiperOptions['zoom']) => ({ zoom }),
    breakpoints: (breakpoints: SwiperOptions['breakpoints']) => ({ breakpoints }),
    disabled: (isDisabled: boolean) => ({ allowTouchMove: !isDisabled }),
    index: (initialSlide: number) => ({ initialSlide }),
  } satisfies Record<string, Setting>),
)
