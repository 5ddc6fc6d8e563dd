// The slider's library. It is loaded when the first slider is seen.

import Swiper from 'swiper'
import * as all from 'swiper/modules'
import type { SwiperOptions } from 'swiper/types'
import css from './slider.scss?inline'

/** Only these are bundled. */
const modules = [
  all.A11y,
  all.Autoplay,
  all.EffectCards,
  all.EffectCoverflow,
  all.EffectCreative,
  all.EffectCube,
  all.EffectFade,
  all.EffectFlip,
  all.FreeMode,
  all.Grid,
  all.Keyboard,
  all.Mousewheel,
  all.Navigation,
  all.Pagination,
  all.Scrollbar,
  all.Zoom,
]

const sheet = new CSSStyleSheet()
sheet.replaceSync(css)
document.adoptedStyleSheets.push(sheet)

const a11y = {
  prevSlideMessage: 'Indietro',
  nextSlideMessage: 'Avanti',
  firstSlideMessage: 'Prima pagina',
  lastSlideMessage: 'Ultima pagina',
  paginationBulletMessage: 'Vai alla pagina {{index}}',
  slideLabelMessage: '{{index}} di {{slidesLength}}',
}

export function createSlider(node: HTMLElement, settings: SwiperOptions): Swiper {
  return new Swiper(node, { modules, a11y, createElements: true, watchOverflow: true, ...settings })
}
