// A bar with a knob that the user pulls to a value. With two knobs he chooses a span.

import { plainText } from '../../../common/texts'
import { isRecord } from '../../../common/values'
import { rareWidgets } from '../../../common/widgetTable'
import { declareProperties, Element } from '../../widget'
import type { PropertySet, PropertyTable } from '../../widget'
import { create } from '../kit/create'
import { goOnWithEnter } from '../kit/focusChain'
import { haptic } from '../kit/haptic'
import { setIcon } from '../kit/icons'
import { ItemPart } from '../kit/itemPart'
import { ownWords } from '../kit/ownWords'
import { keepFocus } from '../kit/press'
import { rowProperties } from '../kit/tableWidgets'

/**
 * Shows a number, or a span between two numbers, as knobs on a bar and reports what the user makes
 * of it. The setters for limits, step and value only store; updateElement then redraws the scale
 * and the knobs. A pointer goes through press, move and release, which share the current pull,
 * while a key does everything in one go. Both change the span through set, which redraws, and
 * report it through tell. The span holds two ends even when there is a single knob.
 */
type End = 'lower' | 'upper'
type Span = Record<End, number>

/**
 * With two knobs, each is told apart by one of these words, spoken after the name of the whole
 * bar.
 */
const ENDS: Readonly<Record<End, string>> = { lower: 'da', upper: 'a' }

/** What people hear of the knobs who don't see them depends on these. */
const NAMING = ['leftLabel', 'rightLabel', 'dualKnobs']

/**
 * The entries here come after the shared ones of a row, so they win where a name occurs twice.
 */
const properties = declareProperties<IonRange>({
  ...rowProperties(rareWidgets.IonRange),
  leftLabel: (range, text: unknown) => range.labels.left.replaceChildren(plainText(text ?? '')),
  rightLabel: (range, text: unknown) => range.labels.right.replaceChildren(plainText(text ?? '')),
  leftIcon: (range, icon: unknown) => setIcon(range.client, range.icons.left, plainText(icon ?? '')),
  rightIcon: (range, icon: unknown) => setIcon(range.client, range.icons.right, plainText(icon ?? '')),
  disabled: (range, isDisabled: unknown) => range.disable(isDisabled === true),
  min: (range, min: unknown) => (range.min = numberOf(min, 1)),
  max: (range, max: unknown) => (range.max = numberOf(max, 100)),
  // A step below 1 becomes 1. The scale and the pointer both divide by it, so it may not be zero.
  step: (range, step: unknown) => (range.step = Math.max(1, numberOf(step, 1))),
  snap: (range, isOn: unknown) => (range.snaps = isOn === true),
  dualKnobs: (range, hasTwo: unknown) => (range.hasTwo = hasTwo === true),
  // The value is stored without regard to min and max, so it makes no difference which of them is
  // set first.
  value: (range, value: unknown) => range.take(value),
})

/** How many steps each key moves the knob. */
const STEPS: ReadonlyMap<string, number> = new Map([
  ['ArrowLeft', -1],
  ['ArrowDown', -1],
  ['ArrowRight', 1],
  ['ArrowUp', 1],
])

export class IonRange extends Element {
  min = 1
  max = 100
  step = 1
  snaps = false
  hasTwo = false
  readonly labels = { left: create('ion-label'), right: create('ion-label') }
  readonly icons = { left: create('ion-icon'), right: create('ion-icon') }
  /** The chosen span. A single knob is its upper end. Undefined before there is a value. */
  private span: Span | undefined
  private readonly active = create('div', 'range-bar range-bar-active')
  /**
   * Both knobs exist from the start, but the lower one is in the document only while hasTwo is
   * set. Code that names or draws them can treat them alike.
   */
  private readonly knobs: Readonly<Record<End, HTMLElement>> = { lower: createKnob(), upper: createKnob() }
  private readonly slider = create('div', 'range-slider')
  /**
   * Empty unless snaps is set. drawScale makes them anew and draw marks those inside the span.
   */
  private ticks: readonly HTMLElement[] = []
  /** The knob that a finger pulls, and the value that was last reported during the pull. */
  private pull: { end: End; told: string | undefined } | undefined

  override get properties(): PropertyTable {
    return properties
  }

  protected override createNode(): HTMLElement {
    const { icons, labels, slider, knobs } = this
    for (const part of [labels.left, icons.left]) part.toggleAttribute('range-left', true)
    for (const part of [labels.right, icons.right]) part.toggleAttribute('range-right', true)
    // The lower knob is left out here; drawScale puts it in when there are two.
    slider.append(create('div', 'range-bar'), this.active, knobs.upper)
    const node = create('ion-range', '', labels.left, icons.left, slider, icons.right, labels.right)
    // A press beside the knob gives it the focus.
    keepFocus(node)
    node.addEventListener('pointerdown', (event) => this.press(event))
    node.addEventListener('pointermove', (event) => this.move(event))
    // A cancelled pointer ends the pull too, or the knob would go on following later movements.
    for (const type of ['pointerup', 'pointercancel'] as const)
      node.addEventListener(type, (event) => this.release(event))
    for (const end of ['lower', 'upper'] as const)
      knobs[end].addEventListener('keydown', (event) => this.onKey(event, end))
    goOnWithEnter(this, node)
    const { domObj: around } = this.parent
    const item = around.matches('.item') ? around : null
    new ItemPart(this, () => this.takeName()).mark(item, 'item-range', true)
    return node
  }

  /**
   * The order counts: the names are read from texts that super has just set, and draw marks the
   * ticks that drawScale has just made.
   */
  override updateElement(props: PropertySet): void {
    const isNamed = NAMING.some((name) => name in props)
    super.updateElement(props)
    if (isNamed) this.takeName()
    this.drawScale()
    this.draw()
  }

  protected override get ownEvents(): readonly string[] {
    return ['onChange', 'onInput']
  }

  /**
   * A plain 5 becomes { lower: 5, upper: 5 }, while a record gives each end by itself. Null,
   * undefined and an empty string clear the span. An end that can't be read as a number becomes 0,
   * not min.
   */
  take(value: unknown): void {
    const { lower, upper } = isRecord(value) ? value : { lower: value, upper: value }
    const isEmpty = value === null || value === undefined || value === ''
    this.span = isEmpty ? undefined : { lower: numberOf(lower, 0), upper: numberOf(upper, 0) }
  }

  disable(isDisabled: boolean): void {
    Object.assign(this.domObj, { disabled: isDisabled })
    this.domObj.classList.toggle('range-disabled', isDisabled)
    for (const knob of Object.values(this.knobs)) {
      knob.tabIndex = isDisabled ? -1 : 0
      knob.ariaDisabled = String(isDisabled)
    }
  }

  /**
   * Takes a value as if the user had chosen it. The update comes first because tell reads the
   * value from the span.
   */
  override enter(name: string, value: unknown): void {
    if (name !== 'value' || !this.takesInput) return
    this.updateElement({ value })
    this.tell(new Event('change'), 'onChange')
  }

  // --- What the user does ---

  private press(event: PointerEvent): void {
    if (!this.takesInput || !event.isPrimary || event.button !== 0) return
    const { lower, upper } = this.span ?? { lower: this.min, upper: this.min }
    // The middle of the span decides which knob is pulled. With 20 to 60, a press at 30 takes the
    // lower knob and one at 40 the upper.
    const isLower = this.hasTwo && this.valueAt(event) < (lower + upper) / 2
    // The value is kept as text because set makes a new span object each time, so comparing
    // objects would find a change where there is none.
    this.pull = { end: isLower ? 'lower' : 'upper', told: JSON.stringify(this.value()) }
    // From here on the node gets the movements even when the finger leaves it.
    this.domObj.setPointerCapture(event.pointerId)
    this.domObj.classList.add('range-pressed')
    if (this.snaps) haptic(this.client, { type: 'gestureSelection', style: 'start' })
    // The press itself already moves the knob to the finger.
    this.move(event)
  }

  private move(event: PointerEvent): void {
    const { pull } = this
    if (!pull) return
    const value = this.valueAt(event)
    // When a knob reaches the other one, the finger goes on pulling that one.
    if (this.hasTwo && this.span)
      pull.end = value < this.span.lower ? 'lower' : value > this.span.upper ? 'upper' : pull.end
    this.knobs[pull.end].focus({ preventScroll: true })
    // If nobody asked for onInput, nothing is sent before the release, which then compares with
    // the value at the press.
    if (!this.set(pull.end, value) || !this.asked.has('onInput')) return
    // The end of the pull is always reported.
    pull.told = undefined
    this.tell(event, 'onInput')
  }

  private release(event: PointerEvent): void {
    const { pull } = this
    if (!pull) return
    // Cleared before draw, which shows a knob as pressed as long as there is a pull.
    this.pull = undefined
    this.domObj.classList.remove('range-pressed')
    this.draw()
    if (pull.told !== JSON.stringify(this.value())) this.tell(event, 'onChange')
    if (this.snaps) haptic(this.client, { type: 'gestureSelection', style: 'end' })
  }

  private onKey(event: KeyboardEvent, end: End): void {
    const by = STEPS.get(event.key)
    if (!by || !this.takesInput) return
    event.preventDefault()
    const { lower, upper } = this.span ?? { lower: this.min, upper: this.min }
    // Neither knob can be moved past the other by keys: with 20 to 60, the lower one stops at 60.
    const [least, most] = this.hasTwo
      ? [end === 'upper' ? lower : this.min, end === 'lower' ? upper : this.max]
      : [this.min, this.max]
    this.set(end, Math.max(least, Math.min(most, (this.span?.[end] ?? 0) + by * this.step)))
    // A key has no release that could report the end, so both events go out at once.
    this.tell(event, 'onInput', 'onChange')
  }

  /** False when the knob has this value already. */
  private set(end: End, value: number): boolean {
    // The first value of an empty range sets both ends, even with two knobs.
    if (this.span?.[end] === value) return false
    const other = this.span ?? { lower: value, upper: value }
    this.span = this.hasTwo ? { ...other, [end]: value } : { lower: value, upper: value }
    this.draw(true)
    return true
  }

  private tell(event: Event, ...names: string[]): void {
    // The new value goes ahead of the events in the same batch.
    const content = this.saveEvent(event)
    this.client.mainFrame.sendEvents([
      this.changeEvent('value', this.value()),
      ...names.flatMap((name) => this.eventIfAsked(name, content)),
    ])
  }

  private value(): number | Span | undefined {
    // A lower end counts when the upper one is 0, so a record that names only lower: 7 gives 7 for
    // a single knob.
    return this.hasTwo ? this.span : this.span?.upper || this.span?.lower
  }

  /** The nearest value that has a tick. */
  private valueAt({ clientX }: PointerEvent): number {
    const { left, width } = this.slider.getBoundingClientRect()
    const share = Math.max(0, Math.min(1, (clientX - left) / width))
    // Keeps the result on the last whole step. From 0 to 10 in steps of 4, the right end gives
    // round(2.5) = 3, which is cut to 2, so the value is 8 and not 12.
    const last = Math.floor((this.max - this.min) / this.step)
    const wanted = Math.round((share * (this.max - this.min)) / this.step)
    return this.min + Math.min(last, wanted) * this.step
  }

  // --- What it shows ---

  /** Takes the name from the item's label, or else from the bar's own texts. */
  private takeName(): void {
    const { domObj, hasTwo, id, knobs, labels } = this
    // The range's own two labels are excluded by the attributes that createNode gave them.
    const label = domObj.closest('.item')?.querySelector('ion-label:not([range-left], [range-right])')
    const names = label ? [label] : Object.values(labels).filter(({ textContent }) => textContent)
    if (label) label.id ||= `${id}-label`
    for (const [side, node] of Object.entries(labels)) node.id = `${id}-${side}`
    for (const end of ['lower', 'upper'] as const) {
      const knob = knobs[end]
      knob.id = `${id}-${end}`
      knob.ariaLabel = ownWords(hasTwo ? ENDS[end] : 'Valore')
      // With two knobs, or without any text, the knob also refers to itself, which adds its
      // ariaLabel to the name.
      const said = hasTwo || names.length === 0 ? [...names, knob] : names
      knob.setAttribute('aria-labelledby', said.map((node) => node.id).join(' '))
    }
  }

  private drawScale(): void {
    const { hasTwo, knobs, min, max, slider, snaps, step } = this
    // Both ends have a tick: 0 to 10 in steps of 2 makes 6. A max below min makes none.
    const count = snaps ? Math.max(0, Math.floor((max - min) / step) + 1) : 0
    for (const tick of this.ticks) tick.remove()
    this.ticks = Array.from({ length: count }, (_, at) => {
      const tick = create('div', 'range-tick')
      tick.style.left = this.placeOf(min + at * step)
      return tick
    })
    slider.prepend(...this.ticks)
    // A knob that is placed anew loses the focus.
    if (!hasTwo) knobs.lower.remove()
    else if (!knobs.lower.parentNode) knobs.upper.before(knobs.lower)
  }

  private draw(isFelt = false): void {
    const { active, hasTwo, knobs, min, max, pull, step, ticks } = this
    const value = this.value()
    // Without a value the knobs stand at min and their pins stay empty.
    const { lower, upper } = isRecord(value) ? value : { lower: min, upper: value ?? min }
    active.style.left = hasTwo ? this.placeOf(lower) : '0'
    active.style.right = `calc(100% - ${this.placeOf(upper)})`
    for (const [end, at] of [
      ['lower', lower],
      ['upper', upper],
    ] as const) {
      const knob = knobs[end]
      knob.style.left = this.placeOf(at)
      knob.classList.toggle('range-knob-pressed', pull?.end === end)
      knob.firstElementChild!.textContent = value === undefined ? '' : String(at)
      Object.assign(knob, { ariaValueMin: String(min), ariaValueMax: String(max), ariaValueNow: String(at) })
    }
    let isNew = false
    for (const [at, tick] of ticks.entries()) {
      const isActive = min + at * step <= upper && (!hasTwo || min + at * step >= lower)
      // Must be compared before the toggle below, which would hide the difference.
      isNew ||= tick.classList.contains('range-tick-active') !== isActive
      tick.classList.toggle('range-tick-active', isActive)
    }
    // Only a change made by the user is felt, and only when it passes a tick.
    if (isFelt && isNew) haptic(this.client, { type: 'gestureSelection', style: 'changed' })
  }

  private placeOf(value: number): string {
    // Where min equals max the divisor is 1 instead of 0. A value outside the limits is drawn at
    // the nearer edge, though the span keeps it.
    const share = (value - this.min) / (this.max - this.min || 1)
    return `${100 * Math.max(0, Math.min(1, share))}%`
  }
}

function createKnob(): HTMLElement {
  // The pin must come first, as draw writes the value into the first child.
  const knob = create('div', 'range-knob-handle', create('div', 'range-pin'), create('div', 'range-knob'))
  knob.role = 'slider'
  knob.tabIndex = 0
  return knob
}

/**
 * Text is read up to where its number ends, so '12px' counts as 12. What gives no finite number
 * becomes the usual value.
 */
function numberOf(value: unknown, usual: number): number {
  const number = typeof value === 'number' ? value : parseFloat(plainText(value ?? ''))
  return Number.isFinite(number) ? number : usual
}
