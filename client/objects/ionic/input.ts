// A field to type into: one line, or a text area.

import { declareProperties } from '../../widget'
import type { ElementDescription, PropertySet, PropertyTable } from '../../widget'
import { Input } from '../base/input'
import { Field, fieldProperties } from '../kit/field'
import { goOnWithEnter } from '../kit/focusChain'

const properties = declareProperties<IonInput>(fieldProperties)

export class IonInput extends Input {
  field!: Field

  override get properties(): PropertyTable {
    return properties
  }

  override getRootObject(): HTMLElement {
    return this.field.root
  }

  override getDOMObjectType(type: unknown): string {
    return type === 'textarea' ? 'textarea' : 'input'
  }

  /** Also for a change between a line and a text area. */
  protected override createNode(description: ElementDescription): HTMLElement {
    const node = super.createNode(description)
    if (this.field) {
      this.field.setControl(node)
      return node
    }
    node.className = 'text-input'
    const tag = description.type === 'textarea' ? 'ion-textarea' : 'ion-input'
    this.field = new Field(this, node, { tag, kind: 'input', onClear: () => this.clear() })
    const { root } = this.field
    root.addEventListener('input', () => this.showState())
    root.addEventListener('click', () => this.domObj.focus())
    goOnWithEnter(this, root)
    return node
  }

  override updateElement(props: PropertySet): void {
    super.updateElement(props)
    this.showState()
  }

  override setError(message: string | undefined, fromServer = false): void {
    super.setError(message, fromServer)
    this.field.showError(message)
  }

  private showState(): void {
    const { value } = this.domObj as HTMLInputElement | HTMLTextAreaElement
    this.field.mark({ hasValue: value !== '' })
  }

  /** As if the user had deleted the text. */
  private clear(): void {
    this.updateElement({ value: '' })
    this.domObj.dispatchEvent(new InputEvent('input', { bubbles: true }))
    this.domObj.dispatchEvent(new Event('change', { bubbles: true }))
    this.domObj.focus()
  }
}
