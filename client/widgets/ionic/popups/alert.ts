// A box that tells or asks something. It can have text fields, choices and buttons.

import { plainText } from '../../../../common/texts'
import type { AlertButton, AlertInput, AlertOptions } from '../../../../common/popups'
import type { Client } from '../../../widget'
import { addStyle, create } from '../../kit/create'
import { markup } from '../../kit/markup'
import { Overlay } from '../../kit/overlay'
import { platformOf } from '../../kit/platform'
import { makePressable } from '../../kit/press'
import { Choices } from './choices'
import type { ChoiceKind } from './choices'
import { createFilter } from './filter'
import { hideBox, showBox } from './middleBox'

/** Gets the number of the button, or null without one, and the values of the inputs, if there are any. */
export type OnAlertAnswer = (button: number | null, values?: Record<string, unknown>) => void

/** Milliseconds in which the user sees his choice before the box closes. */
const ACCEPT_DELAY = 250
/** With more buttons than this, they stand below each other. */
const MOST_IN_ROW = 2

export function showAlert(
  client: Client,
  options: AlertOptions,
  onAnswer: OnAlertAnswer,
  cbId?: unknown,
): void {
  const { title = '', subtitle = '', message = '', inputs = [], buttons = [], unasked = false } = options
  if (unasked && document.activeElement?.matches('input, textarea')) {
    onAnswer(null)
    return
  }
  const form = new AlertForm(client, options, () => accept())
  const closers = buttons.map((button, at) => createButton(button, at))
  const box = create(
    'div',
    'alert-wrapper',
    createHead(client, title, subtitle),
    markup(client, 'div', 'alert-message', message),
  )
  if (form.filter) box.append(form.filter.bar)
  const row = create('div', 'alert-button-group', ...closers.map(({ node }) => node))
  row.classList.toggle('vertical', buttons.length > MOST_IN_ROW)
  box.append(...form.groups.values(), row)
  const node = create('ion-alert', 'alert-cmp', box)
  addStyle(node, options.style)
  place(box, options)

  const close = (button: number | null): void => {
    const values = inputs.length > 0 ? form.values() : undefined
    if (!overlay.end()) return
    hideBox(overlay, box)
    onAnswer(button, values)
  }
  const accept = (): void => {
    const last = closers.at(-1)
    if (last) close(last.number)
  }
  for (const { node: closer, number } of closers) makePressable(closer, () => close(number))

  const texts = [...box.querySelectorAll('.alert-title, .alert-sub-title, .alert-message')]
  const [label, ...others] = texts.flatMap((text) => spoken(text) || [])
  const overlay = new Overlay(client, node, {
    box,
    role: 'alertdialog',
    label,
    description: others.join(' '),
    cbId,
    dismiss: () => close(null),
  })
  box.addEventListener('keydown', (event) => {
    if (form.takesKey(event) || event.key !== 'Enter' || event.repeat) return
    // Enter presses a focused button by itself, and makes a new line in a long text.
    if ((event.target as HTMLElement).matches('.alert-button, textarea')) return
    event.preventDefault()
    accept()
  })
  showBox(client, overlay, box)
  keepInside(box, node)
  const wanted = closers.find(({ hasFocus }) => hasFocus)?.node
  // On a phone no button needs to be marked for Enter, and the box itself has the focus.
  const usual = client.mainFrame.device.isMobile ? undefined : closers.at(-1)?.node
  const chosen = form.start()
  const first = form.toFocus ?? wanted ?? chosen ?? usual
  first?.focus({ preventScroll: true })
}

/** The inputs: fields to type into, and choices. */
class AlertForm {
  /** The groups of inputs. Those of one kind are together, in the order in which the kinds first appear. */
  readonly groups = new Map<string, HTMLElement>()
  readonly filter: ReturnType<typeof createFilter> | undefined
  private readonly fields = new Map<string, HTMLInputElement | HTMLTextAreaElement>()
  private readonly choices = new Map<ChoiceKind, Choices>()
  /** The field that gets the focus. */
  toFocus: HTMLElement | undefined

  constructor(
    private readonly client: Client,
    private readonly options: AlertOptions,
    private readonly accept: () => void,
  ) {
    for (const input of options.inputs ?? []) {
      if (input.type === 'radio' || input.type === 'checkbox') this.addChoices(input.type)
      else this.groupOf('input', () => create('div', 'alert-input-group')).append(this.createField(input))
    }
    if (!options.canFilter) return
    this.filter = createFilter(options.filterText, (text) => {
      for (const choices of this.choices.values()) {
        // The box must not change its size while the user searches.
        choices.group.style.minHeight ||= `${choices.group.offsetHeight}px`
        choices.filter(text)
      }
    })
  }

  values(): Record<string, unknown> {
    const typed = [...this.fields].map(([id, field]) => [id, field.value] as const)
    const chosen = [...this.choices.values()].map((choices) => choices.values())
    return Object.assign(Object.fromEntries(typed), ...chosen) as Record<string, unknown>
  }

  /** Shows what is chosen. Gives the node that gets the focus. */
  start(): HTMLElement | undefined {
    const selected = [...this.choices.values()].map((choices) => {
      choices.addOthers()
      return choices.showSelected()
    })
    // On a phone the search field would open the keyboard, which covers the choices.
    return (this.client.mainFrame.device.isMobile ? undefined : this.filter?.field) ?? selected[0]
  }

  /**
   * Arrows move among the choices, and the space bar chooses. Enter chooses a radio button, and then answers the alert.
   * True when the alert needn't handle the key.
   */
  takesKey(event: KeyboardEvent): boolean {
    for (const each of this.choices.values()) each.complete()
    const [kind, choices] = [...this.choices][0] ?? []
    const target = event.target as HTMLElement
    if (!choices || target.matches('.alert-input')) return false
    if (event.key === 'ArrowDown' || event.key === 'ArrowUp')
      choices.moveSelection(event.key === 'ArrowDown' ? 1 : -1)
    else if (target.matches('.alert-button')) return false
    else if (event.key === ' ') {
      const { filter, options } = this
      // Nobody looks for a name that begins with a blank.
      const writes = target === filter?.field && (options.multiple === true || filter.field.value !== '')
      if (writes && !event.ctrlKey) return false
      choices.chooseSelected()
    } else {
      if (event.key === 'Enter' && kind === 'radio') choices.chooseSelected()
      return false
    }
    event.preventDefault()
    return true
  }

  /** All choices of a kind come with the first one. */
  private addChoices(kind: ChoiceKind): void {
    if (this.choices.has(kind)) return
    const inputs = this.options.inputs!.filter(({ type }) => type === kind)
    const choices = new Choices(this.client, kind, inputs, () => {
      if (kind === 'radio' && this.options.clickToAccept) setTimeout(this.accept, ACCEPT_DELAY)
    })
    this.choices.set(kind, choices)
    this.groupOf(kind, () => choices.group)
    if (kind === 'radio' && !this.options.clickToAccept)
      choices.group.addEventListener('dblclick', this.accept)
  }

  private groupOf(kind: string, make: () => HTMLElement): HTMLElement {
    const group = this.groups.get(kind) ?? make()
    this.groups.set(kind, group)
    if (this.options.maxHeight) group.style.maxHeight = this.options.maxHeight
    return group
  }

  private createField(input: AlertInput): HTMLElement {
    const { id, type = 'text', label = '', value = '', placeholder = '', rows } = input
    const field = create(type === 'textarea' ? 'textarea' : 'input', 'alert-input')
    if (field instanceof HTMLInputElement) field.type = type
    else if (rows) field.rows = rows
    field.value = value
    field.placeholder = placeholder
    field.setAttribute('aria-label', label || placeholder)
    this.fields.set(id, field)
    if (input.focus) this.toFocus = field
    const name = label ? [create('ion-label', `label-${platformOf(this.client)}`, label)] : []
    const words = ['alert-input-wrapper', label && 'label', input.class].filter(Boolean).join(' ')
    return create('div', words, ...name, field)
  }
}

function createButton(
  given: AlertButton | string,
  at: number,
): { node: HTMLElement; number: number; hasFocus: boolean } {
  const button: AlertButton = typeof given === 'string' ? { text: given } : given
  const usual = button.destructive ? 'alert-button-default alert-button-destructive' : 'alert-button-default'
  const inner = create('span', 'button-inner', plainText(button.text ?? ''))
  const node = create('button', `disable-hover alert-button ${button.cssClass ?? usual}`, inner)
  return { node, number: button.id || at, hasFocus: button.focus === true }
}

function createHead(client: Client, title: string, subtitle: string): HTMLElement {
  const heading = markup(client, 'h2', 'alert-title', title)
  const below = markup(client, 'h3', 'alert-sub-title', subtitle)
  const head = create('div', 'alert-head', heading, below)
  // Screen readers would tell of an empty heading.
  heading.hidden = !title
  below.hidden = !subtitle
  head.hidden = !title && !subtitle
  return head
}

/** The text without its markup. A new line becomes a space, so that no two words are read as one. */
function spoken(text: Element): string {
  const copy = text.cloneNode(true) as Element
  for (const line of copy.querySelectorAll('br, div, p, h1, h2, h3, h4, h5, h6')) line.after(' ')
  return copy.textContent.replace(/\s+/g, ' ').trim()
}

function place({ style }: HTMLElement, { rect, maxWidth }: AlertOptions): void {
  if (rect) {
    style.position = 'absolute'
    for (const [name, value] of Object.entries(rect)) style.setProperty(name, `${value}px`)
    if (rect.width) style.maxWidth = `${rect.width}px`
  }
  if (maxWidth) style.maxWidth = maxWidth
}

/** Moves a box up when it would end below the screen. One that is too high can be scrolled. */
function keepInside(box: HTMLElement, node: HTMLElement): void {
  if (box.style.position !== 'absolute') return
  box.style.maxHeight = `${node.offsetHeight}px`
  const top = Math.max(0, Math.min(box.offsetTop, node.offsetHeight - box.offsetHeight))
  box.style.top = `${top}px`
}
