// A field for numbers. Of what people type into the browser's own one, pages can't read a number that isn't complete, nor a
// comma where the browser's language has a point. So this is a line of text: it stays as its user types it until he has finished.

import { holdCaret } from '../../input/caret'
import { decimalsOf, moveIntoLimits, readNumber, shownNumber } from './numberText'

const ON_THE_WAY = /^-?[\d.,]*$/
/**
 * A text that gets another separator: "1.234.567,8". A comma after "1,50" would make it 150. Digits may go anywhere, so that people can
 * mend a group.
 */
const IN_GROUPS = /^-?\d*(?:[.,]\d{3})*(?:[.,]\d*)?$/

export class NumberField {
  /** The browser's own field, which nobody sees. It has the limits, counts up and down, and says what is wrong with a number. */
  readonly limits: HTMLInputElement

  constructor(private readonly field: HTMLInputElement) {
    this.limits = field.cloneNode() as HTMLInputElement
    field.type = 'text'
    // Separators would count, too.
    for (const name of ['maxlength', 'pattern']) field.removeAttribute(name)
    field.inputMode = this.keys
  }

  /** The number that has been typed so far. */
  get value(): number | null {
    return this.typed === '' ? null : Number(this.typed)
  }

  /** What is wrong with it, in the user's language. */
  findError(): string {
    this.limits.value = this.typed
    return this.limits.validationMessage
  }

  /** Whether another digit has to come: after "-", and after "1," where there may be decimals. */
  get isIncomplete(): boolean {
    const { value } = this.field
    return value.endsWith('-') || (/[.,]$/.test(value) && this.decimals > 0)
  }

  /** The keys that a phone shows. Those for numbers have no minus on an iPhone, where all others begin with letters. */
  get keys(): string {
    return Number(this.limits.min) < 0 && navigator.userAgent.includes('iPhone') ? '' : 'decimal'
  }

  /** Refuses what makes no number. A pasted text is a whole one: "€ 1.234" becomes 1234 where there are no decimals. */
  take(event: InputEvent): void {
    const { data } = event
    if (!data || !event.cancelable) return
    const { selectionStart, selectionEnd, value } = this.field
    const { maxLength } = this.limits
    const text = data.length > 1 ? shownNumber(readNumber(data, this.decimals)) : data
    const whole = value.slice(0, selectionStart!) + text + value.slice(selectionEnd!)
    const isTooLong = maxLength > 0 && whole.replace(/[.,]/g, '').length > maxLength
    const form = /[.,]/.test(text) ? IN_GROUPS : ON_THE_WAY
    const isTaken = text !== '' && form.test(whole) && !isTooLong
    if (isTaken && text === data) return
    event.preventDefault()
    // The browser asks for this text, too, which then stays as it is.
    if (isTaken) document.execCommand('insertText', false, text)
  }

  /** Counts up and down with the arrows. */
  count(event: KeyboardEvent): void {
    const { field, limits } = this
    const isArrow = event.key === 'ArrowUp' || event.key === 'ArrowDown'
    if (!isArrow || event.defaultPrevented || field.readOnly || limits.step === 'any') return
    event.preventDefault()
    limits.value = this.typed
    if (event.key === 'ArrowUp') limits.stepUp()
    else limits.stepDown()
    field.value = shownNumber(limits.value)
    for (const type of ['input', 'change']) field.dispatchEvent(new Event(type, { bubbles: true }))
  }

  /** Its user has finished: the number moves into its limits. `former`: what he finds again when he has only typed a minus. */
  finish(former: string): void {
    const { field, limits, typed } = this
    const hasNumber = typed !== '' || field.value === ''
    const text = hasNumber ? shownNumber(moveIntoLimits(typed, limits)) : former
    if (text !== field.value) holdCaret(field, () => (field.value = text))
  }

  private get decimals(): number {
    return decimalsOf(this.limits.step)
  }

  private get typed(): string {
    return readNumber(this.field.value, this.decimals)
  }
}
