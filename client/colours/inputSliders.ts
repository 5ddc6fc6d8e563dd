// Numbers that people type, step by a click on an arrow, or change by pulling one. Each has a topic, by which others set
// and hear it.

import { create } from '../widgets/kit/create'

type Hear = (value: number) => void

/** Pixels to pull for one step. */
const SENSIVITY = 5

interface Slider {
  readonly node: HTMLElement
  readonly input: HTMLInputElement
  min: number
  max: number
  step: number
  /** Decimals */
  precision: number
  unit: string
  sensivity: number
  value: number
}

export class InputSliders {
  private readonly sliders = new Map<string, Slider>()
  private readonly hearers = new Map<string, Hear[]>()

  /** Makes all sliders that stand in the node: its elements with the class "ui-input-slider". */
  init(place: ParentNode): void {
    for (const node of place.querySelectorAll<HTMLElement>('.ui-input-slider')) this.build(node)
  }

  /** `settings`: "min", "max", "step", "precision", "unit", "sensivity" and "value", as attributes have them. */
  createSlider(topic: string, label?: string, settings: Readonly<Record<string, string>> = {}): HTMLElement {
    const node = create('div', 'ui-input-slider')
    Object.assign(node.dataset, settings, { topic }, label && { info: label })
    this.build(node)
    return node
  }

  getNode(topic: string): HTMLElement | undefined {
    return this.sliders.get(topic)?.node
  }

  getStep(topic: string): number | undefined {
    return this.sliders.get(topic)?.step
  }

  getPrecision(topic: string): number | undefined {
    return this.sliders.get(topic)?.precision
  }

  /** The value stays within its bounds, of which the lower one is stronger. `tells`: whether others hear of it. */
  setValue(topic: string, value: number, tells = true): void {
    const slider = this.sliders.get(topic)
    if (!slider) return
    const { min, max, precision, unit, node, input } = slider
    slider.value = Math.max(min, Math.min(max, rounded(value, precision)))
    node.dataset.value = String(slider.value)
    input.value = slider.value.toFixed(precision) + unit
    if (tells) for (const hear of this.hearers.get(topic) ?? []) hear(slider.value)
  }

  setMin(topic: string, min: number): void {
    this.change(topic, { min })
  }

  setMax(topic: string, max: number): void {
    this.change(topic, { max })
  }

  setUnit(topic: string, unit: string): void {
    this.change(topic, { unit })
  }

  setStep(topic: string, step: number): void {
    this.change(topic, { step })
  }

  /** A step that is too small to be seen becomes the smallest that can be. */
  setPrecision(topic: string, given: number): void {
    const precision = Math.trunc(given)
    const step = this.getStep(topic) ?? 1
    this.change(topic, { precision, step: rounded(step, precision) === 0 ? 10 ** -precision : step })
  }

  setSensivity(topic: string, pixels: number): void {
    const slider = this.sliders.get(topic)
    if (slider) slider.sensivity = pixels >= 1 ? Math.trunc(pixels) : SENSIVITY
  }

  subscribe(topic: string, hear: Hear): void {
    this.hearers.set(topic, [...(this.hearers.get(topic) ?? []), hear])
  }

  unsubscribe(topic: string, hear: Hear): void {
    const hearers = this.hearers.get(topic) ?? []
    const at = hearers.indexOf(hear)
    if (at >= 0) this.hearers.set(topic, hearers.toSpliced(at, 1))
  }

  private change(topic: string, changes: Partial<Slider>): void {
    const slider = this.sliders.get(topic)
    if (!slider) return
    Object.assign(slider, changes)
    this.setValue(topic, slider.value)
  }

  private build(node: HTMLElement): void {
    const { topic = '', info, unit = '', ...given } = node.dataset
    const precision = Math.trunc(numberOf(given.precision, 0, 0))
    const min = numberOf(given.min, 0)
    const input = create('input')
    const slider: Slider = {
      node,
      input,
      min,
      max: numberOf(given.max, 100),
      step: rounded(numberOf(given.step, 1, 0), precision),
      precision,
      unit,
      sensivity: Math.trunc(numberOf(given.sensivity, SENSIVITY, 1)),
      value: numberOf(given.value, min),
    }
    input.type = 'text'
    input.ariaLabel = info ?? topic
    input.style.width = `${50 + 10 * precision}px`
    input.addEventListener('click', () => input.select())
    input.addEventListener('change', () => this.setValue(topic, numberOf(input.value, slider.value)))
    if (info) node.append(create('span', 'ui-input-slider-info', info))
    node.append(this.makeArrow(topic, slider, -1), input, this.makeArrow(topic, slider, 1))
    this.sliders.set(topic, slider)
    this.setValue(topic, slider.value)
  }

  /** Pulled to the right either arrow raises the value, and to the left it lowers it. */
  private makeArrow(topic: string, slider: Slider, direction: -1 | 1): HTMLElement {
    const arrow = create('button', `ui-input-slider-${direction < 0 ? 'left' : 'right'}`)
    arrow.ariaLabel = direction < 0 ? 'Less' : 'More'
    let from: { x: number; value: number } | undefined
    let isPulled = false
    arrow.addEventListener('pointerdown', ({ pointerId, clientX: x, button }) => {
      if (button !== 0) return
      arrow.setPointerCapture(pointerId)
      from = { x, value: slider.value }
      isPulled = false
    })
    arrow.addEventListener('pointermove', ({ clientX }) => {
      if (!from) return
      const steps = Math.trunc((clientX - from.x) / slider.sensivity)
      isPulled ||= steps !== 0
      if (isPulled) this.setValue(topic, from.value + steps * slider.step)
    })
    for (const end of ['pointerup', 'pointercancel'] as const)
      arrow.addEventListener(end, () => (from = undefined))
    arrow.addEventListener('click', () => {
      if (!isPulled) this.setValue(topic, slider.value + slider.step * direction)
      isPulled = false
    })
    return arrow
  }
}

/** The number with which the text begins. What is less than the least counts as none. */
function numberOf(text: string | undefined, usual: number, least = -Infinity): number {
  const value = Number.parseFloat(text ?? '')
  return value >= least ? value : usual
}

/** Halves go away from zero. */
function rounded(value: number, precision: number): number {
  const scaled = Number((Math.abs(value) * 10 ** precision).toPrecision(15))
  return (Math.sign(value) * Math.round(scaled)) / 10 ** precision
}
