// Colours near the one of the picker, by their hue, saturation, brightness and transparency.

import { create } from '../../widgets/kit/create'
import { measureOf } from '../colour'
import type { Colour } from '../colour'
import type { ColourTopics } from '../topics'
import { Sample } from './sample'

/**
 * Makes four rows of samples that vary the announced colour in one property each. Every
 * announcement recalculates a row unless its lock is pressed. A click on a sample sends its colour
 * to the picker, whose announcement then rebuilds the unlocked rows around it. The samples are
 * made once and only recoloured or hidden.
 */
interface Palette {
  readonly title: (colour: Colour) => string
  readonly size: number
  /** The colour so many steps away. `undefined`: there is none. */
  readonly at: (colour: Colour, step: number) => Colour | undefined
}

const PER_STEP = 10

const palettes: readonly Palette[] = [
  {
    title: () => 'Hue',
    size: 12,
    // Twelve steps of 30 degrees go once round the circle. From a hue of 300, step 3 gives 390,
    // which becomes 30.
    at: (colour, step) => colour.setHue((colour.hue + 30 * step) % 360),
  },
  {
    title: () => 'Saturation',
    size: 11,
    at: (colour, step) => lessened(colour.saturation, step, (saturation) => colour.setSaturation(saturation)),
  },
  {
    title: ({ format }) => (format === 'HSL' ? 'Lightness' : 'Value'),
    size: 11,
    // The model decides which measure is lessened: lightness in HSL, value in HSV.
    at: (colour, step) =>
      lessened(colour[measureOf(colour.format)], step, (measure) => colour.setMeasure(measure)),
  },
  {
    title: () => 'Alpha',
    size: 10,
    at: (colour, step) =>
      lessened(Math.round(colour.a * 100), step, (percent) => colour.setAlpha(percent / 100)),
  },
]

export function makePalettes(topics: ColourTopics, topic: string): HTMLElement[] {
  return palettes.map(({ title, size, at }) => {
    const samples = Array.from({ length: size }, () => new Sample())
    for (const sample of samples)
      sample.node.addEventListener('click', () => topics.setColour(topic, sample.colour))
    const name = create('div', 'title')
    const lock = create('button', 'lock', 'Keep')
    lock.ariaPressed = 'false'
    // The attribute is the only place where the lock's state is kept, and the hearer below reads
    // it there.
    lock.addEventListener('click', () => (lock.ariaPressed = String(lock.ariaPressed !== 'true')))
    topics.subscribe(topic, (colour) => {
      // After unlocking, the row keeps its old colours until the next announcement.
      if (lock.ariaPressed === 'true') return
      name.textContent = title(colour)
      for (const [step, sample] of samples.entries()) {
        // The setters change the colour they are called on. Without a copy, hue 0 would become 30
        // at step 1 and then 90 instead of 60 at step 2.
        const near = at(colour.copy(), step)
        sample.node.toggleAttribute('data-hidden', !near)
        if (near) sample.take(near)
      }
    })
    const row = create('div', 'palette', ...samples.map(({ node }) => node))
    return create('div', 'container', name, create('div', 'controls', lock), row)
  })
}

/**
 * From 29 percent the steps give 29, 19 and 9, and the fourth, at -1, gives none. Zero counts as
 * none too, even at step 0.
 */
function lessened(percent: number, step: number, set: (percent: number) => Colour): Colour | undefined {
  const less = percent - PER_STEP * step
  return less > 0 ? set(less) : undefined
}
