// A field for a date, a time of day, or both. On phones and tablets the user turns wheels. Elsewhere the browser has
// its own field.

import { moment } from '../../../../common/moment'
import type { Moment } from '../../../../common/moment'
import { plainText } from '../../../../common/texts'
import { declareProperties, Element, maskedText } from '../../../widget'
import type { ElementDescription, PropertySet, PropertyTable } from '../../../widget'
import { create } from '../../kit/create'
import { Field, fieldProperties } from '../../kit/field'
import { goOnWithEnter } from '../../kit/focusChain'
import { PickField } from '../../kit/pickField'
import { opensPanel } from '../../kit/platform'
import { boundsFor, freshStart, nativeType, USUAL_PATTERN, within } from './columns'
import { openPicker } from './picker'

/**
 * These properties share one setter, which stores them as plain strings. A null becomes an empty
 * string, so the formats are chosen with `||` and not with `??`.
 */
const TEXTS = ['displayFormat', 'pickerFormat', 'cancelText', 'doneText', 'placeholder'] as const

const properties = declareProperties<IonDateTime>({
  ...fieldProperties,
  ...Object.fromEntries(
    TEXTS.map((name) => [
      name,
      ({ texts }: IonDateTime, text: unknown) => void (texts[name] = plainText(text ?? '')),
    ]),
  ),
  title: (element, title: unknown) => {
    element.texts.title = plainText(title ?? '')
    element.field.setName(element.texts.title)
  },
  // Zero, null and texts that are no number give 1.
  step: (element, step: unknown) => (element.step = Number(step) || 1),
  // This stores the date without drawing it. `updateElement` draws once all given properties are
  // in.
  value: (element, value: unknown) => element.take(readDate(value)),
  min: (element, date: unknown) => (element.min = readDate(date)),
  max: (element, date: unknown) => (element.max = readDate(date)),
  disabled: (element, isDisabled: unknown) => element.disable(isDisabled === true),
  // Only read when the field is built.
  usePicker: () => undefined,
})

/**
 * The browser takes and gives values of its date and time fields in these forms, whatever the
 * user's language shows.
 */
const NATIVE_FORMATS = { date: 'YYYY-MM-DD', time: 'HH:mm', 'datetime-local': 'YYYY-MM-DDTHH:mm' } as const

export class IonDateTime extends Element {
  field!: Field
  min: Moment | undefined
  max: Moment | undefined
  step = 1
  readonly texts: Partial<Record<(typeof TEXTS)[number] | 'title', string>> = {}
  private value: Moment | undefined
  /** The browser's own field. Missing when there are wheels. */
  private input: HTMLInputElement | undefined
  /**
   * Set by `open`, so that the wheels can go when the element does.
   */
  private closePicker: (() => void) | undefined

  override get properties(): PropertyTable {
    return properties
  }

  /**
   * The kind of field is settled here for good: wheels behind a button, or an `input` of the
   * browser. A missing `usePicker` counts as 1. The cross of both kinds ends in `change`.
   */
  protected override createNode(description: ElementDescription): HTMLElement {
    const options = { tag: 'ion-datetime', kind: 'datetime', onClear: () => this.change(undefined) }
    if (opensPanel(this.client, description.usePicker ?? 1))
      this.field = new PickField(this, { ...options, onOpen: () => this.open() })
    else {
      // The picker's format goes before the shown one. With "HH:mm" for the picker and "DD/MM/YYYY
      // HH:mm" for display, the browser's field is one for a time.
      const { pickerFormat, displayFormat } = description
      this.input = create('input', 'text-input')
      this.input.type = nativeType(plainText(pickerFormat || displayFormat || ''))
      this.field = new Field(this, this.input, options)
      this.field.root.classList.add('datetime-nopicker')
      this.listenTo(this.input)
      goOnWithEnter(this, this.field.root)
    }
    return this.field.root
  }

  /**
   * Drawing waits until the properties are stored, because the text needs value, format and bounds
   * together, and these may come in any order.
   */
  override updateElement(props: PropertySet): void {
    super.updateElement(props)
    this.show()
  }

  protected override get ownEvents(): readonly string[] {
    return ['onChange']
  }

  override close(firstLevel = false, triggerAnimation = false): void {
    this.closePicker?.()
    super.close(firstLevel, triggerAnimation)
  }

  /**
   * Both the application side and the user's changes pass here. Callers have to draw afterwards
   * with `show`.
   */
  take(value: Moment | undefined): void {
    this.value = value
    this.checkError(true)
  }

  disable(isDisabled: boolean): void {
    Object.assign(this.domObj, { disabled: isDisabled })
    if (this.input) this.input.disabled = isDisabled
    if (this.field instanceof PickField) this.field.disable(isDisabled)
  }

  /**
   * The button shows the value in the display format. The browser's field gets value and bounds in
   * its own format, and an empty bound there means none.
   */
  private show(): void {
    const { field, input, value, texts, min, max } = this
    field.mark({ hasValue: value !== undefined })
    if (field instanceof PickField) {
      const format = texts.displayFormat || texts.pickerFormat || USUAL_PATTERN
      field.show(maskedText(this, value?.format(format) ?? ''), texts.placeholder ?? '')
    }
    if (!input) return
    input.readOnly = !this.takesInput
    const format = NATIVE_FORMATS[input.type as keyof typeof NATIVE_FORMATS]
    input.min = min?.format(format) ?? ''
    input.max = max?.format(format) ?? ''
    input.value = maskedText(this, value?.format(format) ?? '')
  }

  /**
   * A value entered from outside takes the same way as the user's. One that isn't a date empties
   * the field.
   */
  override enter(name: string, value: unknown): void {
    if (name === 'value') this.change(readDate(value))
  }

  /** The user has changed the value. */
  private change(value: Moment | undefined): void {
    // Wheels, cross, typed dates and `enter` all end in this method, so this one check covers
    // them.
    if (!this.takesInput) return
    this.take(value)
    this.show()
    // The text is ISO with the offset, such as 2026-05-31T20:30:00+02:00, or empty without a date.
    // The new value and the event go out together, the value first.
    const text = value?.format() ?? ''
    this.client.mainFrame.sendEvents([
      this.changeEvent('value', text),
      ...this.eventIfAsked('onChange', text),
    ])
  }

  private open(): void {
    const { client, field, step, texts } = this
    // Here the picker's format goes first, while `show` prefers the display format. If both are
    // empty, the wheels fall back to the usual pattern.
    const pattern = texts.pickerFormat || texts.displayFormat || ''
    // An empty field starts now, cut to the smallest wheel. Missing bounds follow from this start:
    // for a day in 2026 they are 1 January 1926 and 1 January 2027.
    const start = this.value ?? freshStart(inLanguage(moment()), pattern)
    this.closePicker = openPicker(client, {
      field: field.root,
      label: texts.title || field.name,
      pattern,
      start,
      bounds: boundsFor(start, this),
      step,
      cancelText: texts.cancelText ?? 'Cancel',
      doneText: texts.doneText ?? 'Done',
      onDone: (date) => this.change(date),
    })
  }

  /** While somebody types a year, the browser reports dates in the distant past. */
  private listenTo(input: HTMLInputElement): void {
    const read = (): Moment | undefined =>
      readDate(input.value, NATIVE_FORMATS[input.type as keyof typeof NATIVE_FORMATS])
    // A date outside the bounds counts as invalid and waits for `blur`, since the user may still
    // be typing.
    input.addEventListener('change', () => {
      if (input.validity.valid) this.change(read())
    })
    input.addEventListener('blur', () => {
      const date = read()
      // With a maximum of 2020-12-31, a typed 2021-05-05 becomes that last day. A missing bound is
      // built around the typed date itself and so doesn't move it. If the browser can't read a
      // date at all, the field is emptied.
      if (!input.validity.valid) this.change(date && within(boundsFor(date, this), date))
    })
  }
}

/** Nothing when the value isn't a date. */
function readDate(value: unknown, format?: string): Moment | undefined {
  const date =
    typeof value === 'string'
      ? moment(value, format ?? moment.ISO_8601)
      : moment(value as Date | number | null)
  // `moment(undefined)` is the current time and would pass as valid, so undefined is ruled out by
  // itself. A null gives an invalid date.
  return value !== undefined && date.isValid() ? inLanguage(date) : undefined
}

/**
 * `locale` changes the given date and returns it. Both callers pass one that they have just made.
 */
const inLanguage = (date: Moment): Moment => date.locale(navigator.language)
