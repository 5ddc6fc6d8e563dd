// A card field as the service provides it. It stands in a container of the page, whose style doesn't affect it. It
// reports its state by events and class words.

import { TEST_CARDS } from '../testCards'
import { PARTS } from './parts'
import type { FieldError, PartName } from './parts'

/**
 * The order matters: it is the order of the inputs on screen, of the jump to the next input and of
 * the search for the first problem.
 */
export const FIELDS = {
  card: ['number', 'expiry', 'cvc'],
  cardNumber: ['number'],
  cardExpiry: ['expiry'],
  cardCvc: ['cvc'],
} satisfies Record<string, PartName[]>

export type FieldType = keyof typeof FIELDS

/** CSS properties in camel case. Below ":focus" or "::placeholder" there can be more. */
interface Style {
  /**
   * A nested object is a further selector, which rulesOf appends to the one around it.
   */
  [name: string]: string | number | Style
}

const STATES = ['complete', 'empty', 'focus', 'invalid'] as const
type State = (typeof STATES)[number]

export interface FieldOptions {
  classes?: Partial<Record<State | 'base', string>>
  disabled?: boolean
  placeholder?: string
  style?: Partial<Record<Exclude<State, 'focus'> | 'base', Style>>
}

type Handler = (event?: object) => void

const BASE_CLASS = 'StripeElement'

/** The field suggests test cards, so that nobody enters a real one. */
const SUGGESTIONS = TEST_CARDS.map(({ number, authentication, declined }) => {
  const outcome = declined ? 'rifiutata' : authentication ? 'chiede conferma' : 'accettata'
  return `<option value="${PARTS.number.write(number)}">${outcome}</option>`
}).join('')

const SHEET = `
:host { display: flex; gap: 6px }
input { all: unset; box-sizing: border-box; flex: 1 1 0; min-width: 0; font: 16px system-ui; line-height: 1.2em }
input + input { flex: 0 0 8ch }
input + input + input { flex-basis: 4ch }
input::placeholder { color: #757575 }
input::-webkit-calendar-picker-indicator { display: none !important }
input.invalid { color: #eb1c26 }`

/**
 * One field with one input for each of its parts. The texts of the inputs are the only state of
 * the card: completeness, errors and brand are worked out from them whenever they are needed.
 * show() turns that state into class words, and change() also tells the handlers.
 */
export class CardField {
  private readonly host = document.createElement('div')
  private readonly root = this.host.attachShadow({ mode: 'open' })
  private readonly sheet = document.createElement('style')
  private readonly inputs: ReadonlyMap<PartName, HTMLInputElement>
  private readonly handlers = new Map<string, Set<Handler>>()
  private container: Element | null = null
  /**
   * The last change event as JSON, so that change() can leave out an event that says nothing new.
   */
  private reported = ''

  /**
   * The group is the array that Elements goes on filling, so it later holds this field and those
   * created after it.
   */
  constructor(
    readonly elementType: FieldType,
    /** The other fields of the same card. */
    readonly group: readonly CardField[],
    private options: FieldOptions = {},
  ) {
    this.root.innerHTML = `<style>${SHEET}</style><datalist id="cards">${SUGGESTIONS}</datalist>`
    // Placed after the built-in style, so the page's rules win over built-in ones of equal weight.
    this.root.append(this.sheet)
    // createInput also appends the input to the shadow root, so the map and the document have the
    // same order.
    this.inputs = new Map(FIELDS[elementType].map((name) => [name, this.createInput(name)]))
    this.update(options)
  }

  get isMounted(): boolean {
    return this.host.isConnected
  }

  /**
   * May be called again with another place, because the host element moves there with its inputs
   * and their texts.
   */
  mount(place: string | Element): void {
    const container = typeof place === 'string' ? document.querySelector(place) : place
    if (!container) throw new Error('The selector you specified applies to no DOM elements.')
    this.container = container
    container.replaceChildren(this.host)
    this.show()
    // Sent in a later task, so a handler that is added right after mount() still hears it.
    setTimeout(() => this.emit('ready', {}))
  }

  /**
   * Texts and handlers stay, so the field can be mounted again. Without a container, show()
   * changes only the classes of the inputs.
   */
  unmount(): void {
    this.host.remove()
    this.container = null
  }

  destroy(): void {
    this.unmount()
    this.handlers.clear()
  }

  update(options: FieldOptions): void {
    // The merge goes one level deep: a new style or classes object replaces the earlier one as a
    // whole, while options that aren't named stay.
    this.options = { ...this.options, ...options }
    const { disabled = false, placeholder, style = {} } = this.options
    for (const [name, input] of this.inputs) {
      input.disabled = disabled
      // The page's placeholder is used only where there is a single input. In a field with three
      // inputs it would stand in each of them.
      input.placeholder = (this.inputs.size === 1 && placeholder) || PARTS[name].placeholder
    }
    this.sheet.textContent = Object.entries(style)
      .map(([state, rules]) => rulesOf(state === 'base' ? 'input' : `input.${state}`, rules))
      .join('\n')
    this.show()
  }

  /**
   * Assigning a value fires no input event, so the classes are brought up to date here. No change
   * event is sent at this point.
   */
  clear(): void {
    for (const input of this.inputs.values()) input.value = ''
    this.show()
  }

  focus(): void {
    this.inputs.values().next().value?.focus()
  }

  blur(): void {
    for (const input of this.inputs.values()) input.blur()
  }

  on(event: string, handler: Handler): this {
    // The handlers are a set, so adding the same function twice still calls it once.
    this.handlers.set(event, (this.handlers.get(event) ?? new Set()).add(handler))
    return this
  }

  once(event: string, handler: Handler): this {
    const first: Handler = (content) => {
      // Removed before the call, so a handler that sets off the same event again isn't entered a
      // second time.
      this.off(event, first)
      handler(content)
    }
    return this.on(event, first)
  }

  /**
   * Without a handler, all handlers of the event are removed.
   */
  off(event: string, handler?: Handler): this {
    if (handler) this.handlers.get(event)?.delete(handler)
    else this.handlers.delete(event)
    return this
  }

  /**
   * Undefined when the field has no such part, and an empty text when it has one that isn't filled
   * in.
   */
  digitsOf(name: PartName): string | undefined {
    const input = this.inputs.get(name)
    return input && digitsOf(input)
  }

  /** Why this field isn't complete. When there are several reasons, the first one. */
  problem(): FieldError | null {
    for (const [name, input] of this.inputs) {
      const digits = digitsOf(input)
      const { leastDigits, incomplete, problem } = PARTS[name]
      // The length is checked first, so a part's own check only sees enough digits: "4242" is an
      // incomplete number, and its checksum isn't calculated.
      const found = digits.length < leastDigits ? incomplete : problem(digits)
      if (found) return found
    }
    return null
  }

  private createInput(name: PartName): HTMLInputElement {
    const { label, mostDigits, write } = PARTS[name]
    const input = document.createElement('input')
    Object.assign(input, { name, ariaLabel: label, inputMode: 'numeric', autocomplete: 'off' })
    if (name === 'number') input.setAttribute('list', 'cards')
    input.addEventListener('input', () => {
      // The text is rebuilt from its digits at every input, so pasted spaces or letters vanish and
      // surplus digits are cut off: "4242-42x" becomes "4242 42".
      input.value = write(digitsOf(input).slice(0, mostDigits))
      this.change()
      // Moves on only from a part that is full and has no problem. A wrong card number keeps the
      // focus, so that it can be corrected.
      if (digitsOf(input).length === mostDigits && !PARTS[name].problem(digitsOf(input)))
        this.focusAfter(name)
    })
    input.addEventListener('focus', () => {
      this.show()
      this.emit('focus', {})
    })
    // Leaving the input can turn an unfinished text into an error, so this has to check for a
    // change and not only refresh the classes.
    input.addEventListener('blur', () => {
      this.change()
      this.emit('blur', {})
    })
    input.addEventListener('keydown', ({ key }) => key === 'Escape' && this.emit('escape', {}))
    this.root.append(input)
    return input
  }

  /**
   * Does nothing after the last part, and so nothing in a field with a single input. It never
   * moves to another field.
   */
  private focusAfter(name: PartName): void {
    const names = [...this.inputs.keys()]
    const next = names[names.indexOf(name) + 1]
    if (next) this.inputs.get(next)?.focus()
  }

  /** While somebody is still typing, an incomplete text isn't an error. */
  private shownError(): FieldError | undefined {
    const problem = this.problem()
    // With "4242" there is no error while the focus is in the field; once it is left,
    // incomplete_number is shown. An empty field stays without error if its first problem is an
    // incomplete part. Other codes, such as a wrong checksum, show at once.
    const isBeginning = problem?.code.startsWith('incomplete') && (this.isEmpty() || this.root.activeElement)
    return problem && !isBeginning ? problem : undefined
  }

  private change(): void {
    this.show()
    const error = this.shownError()
    const complete = this.problem() === null
    // The first digit decides: the brand is that of the first test card beginning with it. Without
    // a number there is no digit to match, so the brand is "unknown".
    const brand = TEST_CARDS.find(({ number }) => number[0] === this.digitsOf('number')?.[0])?.brand
    const event = { empty: this.isEmpty(), complete, error, brand: brand ?? 'unknown' }
    const text = JSON.stringify(event)
    if (text !== this.reported) this.emit('change', event)
    this.reported = text
  }

  /**
   * Works out the state of the whole field and gives it to every input as well as to the
   * container, so one invalid part marks all inputs of the field.
   */
  private show(): void {
    const states = {
      complete: this.problem() === null,
      empty: this.isEmpty(),
      focus: this.root.activeElement !== null,
      invalid: this.shownError() !== undefined,
    }
    for (const input of this.inputs.values())
      for (const state of STATES) input.classList.toggle(state, states[state])
    const { classes = {} } = this.options
    // Before mounting there is no container and toggle() skips it; mount() calls show() again for
    // that reason.
    toggle(this.container, classes.base ?? BASE_CLASS, true)
    for (const state of STATES)
      toggle(this.container, classes[state] ?? `${BASE_CLASS}--${state}`, states[state])
  }

  private isEmpty(): boolean {
    return [...this.inputs.values()].every(({ value }) => value === '')
  }

  private emit(event: string, content: object): void {
    for (const handler of this.handlers.get(event) ?? [])
      handler({ elementType: this.elementType, ...content })
  }
}

function digitsOf({ value }: HTMLInputElement): string {
  return value.replace(/\D/g, '')
}

/**
 * The page may give several class words in one text, such as "red bold". classList.toggle throws
 * on spaces and on an empty word, hence the split and the filter.
 */
function toggle(element: Element | null, words: string, isOn: boolean): void {
  for (const word of words.split(' ').filter(Boolean)) element?.classList.toggle(word, isOn)
}

/**
 * With the selector "input", { color: 'red', ':focus': { fontSize: '18px' } } becomes "input {
 * color: red }" and "input:focus { font-size: 18px }". The nested rules follow their parent.
 */
function rulesOf(selector: string, style: Style): string {
  const own: string[] = []
  const nested: string[] = []
  for (const [name, value] of Object.entries(style)) {
    if (typeof value === 'object') nested.push(rulesOf(selector + name, value))
    else own.push(`${name.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`)}: ${value}`)
  }
  return [`${selector} { ${own.join('; ')} }`, ...nested].join('\n')
}
