// The slider.

import type { Client } from '../../widget'
import { SliderWidget } from './slider'

/**
 * Registers the slider under the class name that descriptions use.
 */
export function installSlider({ widgets }: Client): void {
  widgets.register('Swiper', SliderWidget)
}
