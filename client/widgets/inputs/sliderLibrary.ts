// The sliders' library. It is loaded when the first slider is seen.

import { create } from 'nouislider'
import type { API, Options } from 'nouislider'
import type { SliderValue } from '../../../common/widgets/inputs'
import { addSheet } from '../../browser/sheet'
import type { Wrapped } from '../kit/wrappedWidget'
import css from './slider.scss?inline'
import { ownWords } from '../kit/ownWords'

addSheet(css)

export interface SliderSettings {
  options?: Partial<Options>
  value?: SliderValue | null
  disabled?: boolean
}

/** Milliseconds between two reports while a handle is pulled. */
const PAUSE = 100
/**
 * A third handle finds no word here and gets the plain name.
 */
const ENDS = ['da', 'a']

/**
 * Reports what the user does through tell, while changes of the app go through change and set and
 * stay quiet.
 */
export class Slider {
  private readonly slider: API
  /** What a row without a value shows. */
  private readonly first: SliderValue
  private waiting: ReturnType<typeof setTimeout> | undefined

  constructor(
    node: HTMLElement,
    { options, value, disabled }: SliderSettings,
    private readonly element: Wrapped,
  ) {
    // One zero for each handle, so that a later null keeps their number: [10, 20] gives [0, 0].
    const lowest = Array.isArray(value) ? value.map(() => 0) : 0
    this.first = (options?.start ?? lowest) as SliderValue
    const start = value ?? this.first
    const name = element.domObj.ariaLabel ?? ownWords('Valore')
    // Two handles are called "Valore da" and "Valore a"; a single one has no word after the name.
    const handles = Array.isArray(start) && start.length > 1 ? start.map((_, at) => ENDS[at]) : ['']
    const place = document.createElement('div')
    node.replaceChildren(place)
    // The order decides: a range in options replaces 0 to 100, and start comes last, so a given
    // value wins over options.start.
    this.slider = create(place, {
      range: { min: 0, max: 100 },
      handleAttributes: handles.map((end) => ({ 'aria-label': `${name} ${end ?? ''}`.trim() })),
      ...options,
      start,
    })
    if (disabled) this.slider.disable()
    // The library fires slide over and over during a pull, but change once at its end.
    this.slider.on('slide', () => this.tellLater())
    this.slider.on('change', () => this.tell('onChange'))
  }

  /** A range, a step or marks can change while the slider stands, its direction can't. */
  change({ options, value, disabled }: SliderSettings): boolean {
    if (options && ('orientation' in options || 'direction' in options)) return false
    if (options) this.slider.updateOptions(options, false)
    // Follows the new options, so the value is fitted to the new range and not to the old one.
    // Null goes back to the first value, undefined leaves the handles alone.
    if (value !== undefined) this.set(value ?? this.first)
    if (disabled !== undefined) this.slider[disabled ? 'disable' : 'enable']()
    return true
  }

  set(value: SliderValue): void {
    // False suppresses the library's set event. Neither slide nor change fires here, so nothing is
    // told.
    this.slider.set(value, false)
  }

  get(): SliderValue {
    return this.slider.get()
  }

  destroy(): void {
    // A report still waiting would otherwise ask a destroyed slider for its value.
    clearTimeout(this.waiting)
    this.slider.destroy()
  }

  private tellLater(): void {
    if (!this.element.asked.has('onUpdate')) return
    // A waiting timer is kept, not started anew, so a long pull reports steadily. Moves at 0, 30
    // and 60 ms give one report at about 100 ms, with the value of that moment.
    this.waiting ??= setTimeout(() => {
      this.waiting = undefined
      this.tell('onUpdate')
    }, PAUSE)
  }

  private tell(event: string): void {
    const value = this.get()
    const { client } = this.element
    client.mainFrame.sendEvents([
      this.element.changeEvent('value', value),
      ...this.element.eventIfAsked(event, value),
    ])
  }
}
