// The parts around the control of a field: a label before it, a clear button and an error line after it. The list item
// around the field changes its look with a value and with the focus. A field outside an item gets these marks itself.

import { plainText } from '../../../common/texts'
import { COLOURS } from '../../../common/widgetTable'
import type { Client, Element } from '../../widget'
import { setWords } from './classWords'
import { create } from './create'
import { setIcon } from './icons'
import { ItemPart } from './itemPart'
import { ownWords } from './ownWords'
import { platformOf } from './platform'
import { keepFocus } from './press'

export interface FieldOptions {
  /** The tag of the outermost node. */
  readonly tag: string
  /** The first part of the field's class words: "input" gives "item-input" and "input-error-message". */
  readonly kind: string
  readonly onClear: (event: Event) => void
  /** A node that shows the value, where the control doesn't. */
  readonly shown?: HTMLElement
}

export interface FieldElement extends Element {
  readonly field: Field
}

export interface FieldMarks {
  hasValue?: boolean
  hasFocus?: boolean
}

const POSITIONS = ['fixed', 'stacked', 'floating', 'hidden']

/** Properties of every widget with a field, for `declareProperties`. */
export const fieldProperties = {
  className: (element: FieldElement, value: unknown) =>
    setWords(element, 'screen', plainText(value ?? ''), element.field.root),
  label: ({ field }: FieldElement, value: unknown) => field.setLabel(plainText(value ?? '')),
  labelPosition: ({ field }: FieldElement, value: unknown) => field.setLabelPosition(value),
  color: ({ field }: FieldElement, value: unknown) => field.setColour(value),
  clear: ({ field }: FieldElement, value: unknown) =>
    field.root.classList.toggle('can-clear', value === true),
}

export class Field {
  readonly root: HTMLElement
  private readonly label = create('ion-label')
  private readonly errorLine = create('div')
  private readonly shown: HTMLElement | undefined
  private readonly part: ItemPart

  /** `control`: the node that takes the focus. It can be replaced later. */
  constructor(
    private readonly element: Element,
    private control: HTMLElement,
    { tag, kind, onClear, shown }: FieldOptions,
  ) {
    this.shown = shown
    this.root = create(tag, '', control, createClearButton(element.client, kind, onClear))
    element.errorLine = this
    this.errorLine.className = `${kind}-error-message`
    this.errorLine.id = `${element.id}-message`
    this.errorLine.setAttribute('role', 'alert')
    this.part = new ItemPart(element, () => this.takeName())
    this.part.mark(this.marked, `item-${kind}`, true)
    this.root.addEventListener('focusin', () => this.mark({ hasFocus: true }))
    this.root.addEventListener('focusout', () => this.mark({ hasFocus: false }))
  }

  setLabel(text: string): void {
    this.label.textContent = text
    if (text) this.root.prepend(this.label)
    else this.label.remove()
    this.takeName()
  }

  /** Even a hidden label names the field to people who don't see the page. */
  setLabelPosition(position: unknown): void {
    for (const known of POSITIONS) {
      this.label.toggleAttribute(known, known === position)
      this.part.mark(this.marked, `item-label-${known}`, known === position)
    }
  }

  setColour(colour: unknown): void {
    for (const known of COLOURS) this.label.toggleAttribute(known, known === colour)
  }

  mark({ hasValue, hasFocus }: FieldMarks): void {
    const { marked, part } = this
    if (hasValue !== undefined) part.mark(marked, 'input-has-value', hasValue)
    if (hasFocus !== undefined) part.mark(marked, 'input-has-focus', hasFocus)
  }

  showError(message = ''): void {
    const { control, errorLine, root } = this
    errorLine.textContent = message
    control.setAttribute('aria-invalid', String(Boolean(message)))
    if (message) {
      root.append(errorLine)
      control.setAttribute('aria-describedby', errorLine.id)
    } else {
      errorLine.remove()
      control.removeAttribute('aria-describedby')
    }
  }

  setControl(control: HTMLElement): void {
    this.control = control
  }

  /** Names a field without a label. */
  setName(name: string): void {
    this.control.ariaLabel = name
  }

  /** The text that names the field on the page. */
  get name(): string {
    return this.nameNode()?.textContent ?? ''
  }

  private get marked(): HTMLElement {
    const { domObj } = this.element.parent
    return domObj.classList.contains('item') ? domObj : this.root
  }

  private nameNode(): HTMLElement | null {
    const { label, marked } = this
    return label.textContent ? label : marked.querySelector<HTMLElement>('ion-label[id]')
  }

  private takeName(): void {
    const { control, shown } = this
    const name = this.nameNode()
    if (name) name.id ||= `${this.element.id}-label`
    // A control without a label may have a name of its own. The value must be read out besides that name, and not
    // instead of it.
    const ids = [name ?? (shown && control), shown].flatMap((node) => node?.id ?? [])
    if (ids.length === 0) control.removeAttribute('aria-labelledby')
    else control.setAttribute('aria-labelledby', ids.join(' '))
  }
}

/** People who use keys can delete the text themselves, so they needn't reach this button. */
function createClearButton(client: Client, kind: string, onClear: (event: Event) => void): HTMLElement {
  const words = `text-input-clear-icon disable-hover button button-clear want-click ${kind}-clear-icon`
  const icon = create('ion-icon')
  setIcon(client, icon, platformOf(client) === 'ios' ? 'close-circle' : 'close')
  const button = create('button', words, icon)
  button.tabIndex = -1
  button.setAttribute('aria-label', ownWords('Cancella'))
  keepFocus(button)
  button.addEventListener('click', (event) => {
    event.stopPropagation()
    onClear(event)
  })
  return button
}
