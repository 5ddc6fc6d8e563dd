// The slider's library. It is loaded when the first slider is seen.

import Swiper from 'swiper'
import * as all from 'swiper/modules'
import type { SwiperOptions } from 'swiper/types'
import { ownWords } from '../kit/ownWords'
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

/** Read anew for each slider, because the user may have changed the language. */
const a11y = () => ({
  prevSlideMessage: ownWords('Indietro'),
  nextSlideMessage: ownWords('Avanti'),
  firstSlideMessage: ownWords('Prima pagina'),
  lastSlideMessage: ownWords('Ultima pagina'),
  paginationBulletMessage: ownWords('Vai alla pagina {{index}}'),
  slideLabelMessage: ownWords('{{index}} di {{slidesLength}}'),
})

export function createSlider(node: HTMLElement, settings: SwiperOptions): Swiper {
  return new Swiper(node, { modules, a11y: a11y(), createElements: true, watchOverflow: true, ...settings })
}
