// The slider's library. It is loaded when the first slider is seen.

import Swiper from 'swiper'
import {
  A11y,
  Autoplay,
  EffectCards,
  EffectCoverflow,
  EffectCreative,
  EffectCube,
  EffectFade,
  EffectFlip,
  FreeMode,
  Grid,
  Keyboard,
  Mousewheel,
  Navigation,
  Pagination,
  Scrollbar,
  Zoom,
} from 'swiper/modules'
import type { SwiperOptions } from 'swiper/types'
import css from './slider.scss?inline'

const modules = [
  A11y,
  Autoplay,
  EffectCards,
  EffectCoverflow,
  EffectCreative,
  EffectCube,
  EffectFade,
  EffectFlip,
  FreeMode,
  Grid,
  Keyboard,
  Mousewheel,
  Navigation,
  Pagination,
  Scrollbar,
  Zoom,
]

/**
 * Runs once, when the module is first evaluated, so all sliders share one sheet. `push` keeps
 * sheets that the page has already adopted.
 */
const sheet = new CSSStyleSheet()
sheet.replaceSync(css)
document.adoptedStyleSheets.push(sheet)

/**
 * Swiper fills in the braces: the second of five slides is labelled "2 di 5".
 */
const a11y = {
  prevSlideMessage: 'Indietro',
  nextSlideMessage: 'Avanti',
  firstSlideMessage: 'Prima pagina',
  lastSlideMessage: 'Ultima pagina',
  paginationBulletMessage: 'Vai alla pagina {{index}}',
  slideLabelMessage: '{{index}} di {{slidesLength}}',
}

/**
 * `settings` is spread last and one level deep: an `a11y` in it replaces this whole set of texts
 * instead of merging with it.
 */
export function createSlider(node: HTMLElement, settings: SwiperOptions): Swiper {
  return new Swiper(node, { modules, a11y, createElements: true, watchOverflow: true, ...settings })
}
