// A field whose value is chosen instead of typed. It shows a text, and over it lies a button that opens the choice.

import type { Element } from '../../widget'
import { create } from './create'
import { Field } from './field'
import { goOnWithEnter } from './focusChain'
import { makePressable } from './press'

export interface PickFieldOptions {
  readonly tag: string
  readonly kind: string
  readonly onOpen: () => void
  readonly onClear: () => void
}

export class PickField extends Field {
  /** The button, which takes the taps, the keys and the focus. */
  readonly cover: HTMLButtonElement
  readonly text: HTMLElement

  constructor(
    element: Element,
    private readonly options: PickFieldOptions,
  ) {
    const { kind, onOpen } = options
    const cover = create('button', 'item-cover disable-hover item-cover-default')
    const text = create('div', `${kind}-text`)
    cover.id = `${element.id}-button`
    text.id = `${element.id}-text`
    cover.setAttribute('aria-haspopup', 'dialog')
    super(element, cover, { ...options, shown: text })
    this.cover = cover
    this.text = text
    this.root.prepend(text)
    makePressable(cover, () => {
      if (element.takesInput) onOpen()
    })
    // The app itself may click the field.
    this.root.addEventListener('click', ({ target }) => {
      if (target === this.root) cover.click()
    })
    goOnWithEnter(element, this.root)
  }

  /** Shows the text, or the placeholder if there is none. */
  show(text: string, placeholder: string): void {
    this.text.textContent = text || placeholder
    this.text.classList.toggle(`${this.options.kind}-placeholder`, text === '')
  }

  disable(isDisabled: boolean): void {
    this.cover.disabled = isDisabled
    this.root.classList.toggle(`${this.options.kind}-disabled`, isDisabled)
  }
}
