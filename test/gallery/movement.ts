// Elements that move: when somebody touches them, and when the screen says so.

import { Animation, AnimationSegment, button, card, cardSection, screenOf, text } from '../../runtime'
import { samplePage } from './sample'

/**
 * `as const` keeps words such as 'active' and 'zoom' as literal types, where plain strings would
 * be too wide for options with a fixed choice. From 1 to 1.1 means a tenth larger.
 */
const GROW = { trigger: 'active', type: 'zoom', from: 1, to: 1.1, easing: 'ease-out' } as const
const LEAN = { trigger: 'active', type: 'slide', movelength: '30px', easing: 'ease-out' } as const

/** There and back, twice. */
function shake(): Animation {
  // Four places make three moves: 0 to 12px, 12px to -12px, -12px to 0. Since `slice(1)` drops the
  // first place, the index `at` points to the place before `to`.
  const steps = ['0', '12px', '-12px', '0'].map((way) => ({ transform: `translateX(${way})` }))
  const segments = steps
    .slice(1)
    .map((to, at) => Object.assign(new AnimationSegment(), { from: steps[at], to, duration: 80 }))
  // Three segments of 80 make 240 for one round, and 480 for both.
  return Object.assign(new Animation(), { name: 'shake', repetitions: 2, segments })
}

export class Movement extends screenOf('Movement', {
  page: samplePage('Movimenti', {
    touched: card({
      animations: [GROW],
      children: {
        body: cardSection({ children: { text: text({ text: 'Cresce finché la tieni premuta.' }) } }),
      },
    }),
    other: button({ label: 'Spostala invece', block: true }),
    play: button({ label: 'Scuotila', block: true }),
  }),
}) {
  override onBuild(): void {
    const { touched, other, play } = this.page.samples
    play.onClick = () => touched.playAnimation(shake())
    other.onClick = () => {
      // The new list replaces the old one, so GROW no longer applies after this click.
      touched.animations = [LEAN]
      touched.body.text.innerText = 'Si sposta finché la tieni premuta.'
    }
  }
}
