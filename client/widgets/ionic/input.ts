// A field to type into: one line, or a text area.

import { declareProperties } from '../../widget'
import type { ElementDescription, PropertySet, PropertyTable } from '../../widget'
import { Input } from '../base/input'
import { Field, fieldProperties } from '../kit/field'
import { goOnWithEnter } from '../kit/focusChain'
import { opensPanel } from '../kit/platform'
import { openKeypad } from './keypad'

/**
 * Puts a control for typing into a frame that carries its label, clear button and marks. The base
 * class handles the control, domObj, and Field the frame around it. The control can be exchanged
 * while the frame stays, so the listeners sit on the frame. Where a keypad is wanted, a tap opens
 * it.
 */
const properties = declareProperties<IonInput>({
  ...fieldProperties,
  numPad: (input, when: unknown) => input.useKeypad(when),
})

export class IonInput extends Input {
  /**
   * Made by the first createNode and kept from then on.
   */
  field!: Field
  private hasKeypad = false
  /**
   * Set only while the keypad is open, so it also tells that it is.
   */
  private closeKeypad: (() => void) | undefined

  override get properties(): PropertyTable {
    return properties
  }

  override getRootObject(): HTMLElement {
    return this.field.root
  }

  override getDOMObjectType(type: unknown): string {
    return type === 'textarea' ? 'textarea' : 'input'
  }

  /** Also called when a line becomes a text area, or a text area a line. */
  protected override createNode(description: ElementDescription): HTMLElement {
    const node = super.createNode(description)
    // The frame already has its listeners, so only the control inside it is exchanged.
    if (this.field) {
      this.field.setControl(node)
      return node
    }
    node.className = 'text-input'
    const tag = description.type === 'textarea' ? 'ion-textarea' : 'ion-input'
    this.field = new Field(this, node, { tag, kind: 'input', onClear: () => this.clear() })
    const { root } = this.field
    root.addEventListener('input', () => this.showState())
    root.addEventListener('click', () => {
      if (this.hasKeypad) this.openKeypad()
      else this.domObj.focus()
    })
    goOnWithEnter(this, root)
    return node
  }

  override updateElement(props: PropertySet): void {
    super.updateElement(props)
    // A value set by code fires no input event, so the mark is renewed here.
    this.showState()
  }

  override close(firstLevel = false, triggerAnimation = false): void {
    this.closeKeypad?.()
    super.close(firstLevel, triggerAnimation)
  }

  useKeypad(when: unknown): void {
    this.hasKeypad = opensPanel(this.client, when)
    // With "none" the system's own keyboard stays away while the keypad is used.
    this.domObj.inputMode = this.hasKeypad ? 'none' : (this.number?.keys ?? '')
  }

  private openKeypad(): void {
    const { client, domObj, field } = this
    // A text area gets no keypad, and a second tap must not open another one.
    if (!(domObj instanceof HTMLInputElement) || domObj.disabled || domObj.readOnly || this.closeKeypad)
      return
    this.closeKeypad = openKeypad(client, domObj, {
      anchor: field.root,
      limits: this.limits as HTMLInputElement,
      label: field.name || domObj.placeholder,
      onEnd: () => (this.closeKeypad = undefined),
    })
  }

  private showState(): void {
    const { value } = this.domObj as HTMLInputElement | HTMLTextAreaElement
    this.field.mark({ hasValue: value !== '' })
  }

  /** Empties the field as if the user had deleted the text. */
  private clear(): void {
    if (!this.takesInput) return
    this.updateElement({ value: '' })
    // Setting a value fires no events, so those that typing would cause are sent by hand.
    this.domObj.dispatchEvent(new InputEvent('input', { bubbles: true }))
    this.domObj.dispatchEvent(new Event('change', { bubbles: true }))
    this.domObj.focus()
  }
}
