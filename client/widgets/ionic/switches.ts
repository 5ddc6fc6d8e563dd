// Switches: a checkbox, a toggle, and a radio button, which is one of several in its list.

import { plainText } from '../../../common/texts'
import { mobileWidgets } from '../../../common/widgetTable'
import { Element, declareProperties, hideAround } from '../../widget'
import type { ElementDescription, ElementParent, PropertySet, PropertyTable } from '../../widget'
import { create } from '../kit/create'
import { goOnWithEnter } from '../kit/focusChain'
import { haptic } from '../kit/haptic'
import { ItemPart } from '../kit/itemPart'
import { makePressable } from '../kit/press'
import { rowProperties } from '../kit/tableWidgets'
import type { IonList } from './list'

/**
 * Shows a value that is on, off or not known, and sends it when the user changes it. Values from
 * the program go through check, which stores and shows them; a tap goes through change, which
 * calls check too and then sends the events. An invisible button over the item takes the input and
 * carries the state and the name for screen readers. A radio button also talks to the list around
 * it: it tells the list when it goes on, and the list tells it through follow which value counts
 * now.
 */
type Kind = 'checkbox' | 'toggle' | 'radio'

const properties = declareProperties<Switch>({
  ...rowProperties(mobileWidgets.IonToggle),
  label: (element, label: unknown) => element.setLabel(plainText(label ?? '')),
  indeterminate: (element, isIndeterminate: unknown) => {
    // This alone doesn't show a mixed state. The value has to be unknown as well.
    element.isIndeterminate = isIndeterminate === true
    element.show()
  },
  checked: (element, checked: unknown) => element.check(checked),
  disabled: (element, isDisabled: unknown) => element.disable(isDisabled === true),
})

abstract class Switch extends Element {
  isIndeterminate = false
  protected abstract readonly kind: Kind
  /** Undefined while it isn't known. */
  protected isOn: boolean | undefined
  private readonly icon = create('div')
  /** A button over the item, which takes the taps, the keys and the focus. */
  private readonly cover = create('button', 'item-cover disable-hover item-cover-default')
  protected readonly part = new ItemPart(this, () => this.takeName())
  /**
   * Set once, with the first text that isn't empty. From then on the row is the outer node of the
   * switch.
   */
  private labelled: { readonly row: HTMLElement; readonly label: HTMLElement } | undefined

  override get properties(): PropertyTable {
    return properties
  }

  protected override createNode(): HTMLElement {
    const { cover, icon, kind } = this
    // The classes wait until here because kind is a field of the subclass, which is set after the
    // fields of this class.
    icon.className = `${kind}-icon`
    icon.append(create('div', `${kind}-inner`))
    cover.role = kind === 'toggle' ? 'switch' : kind
    makePressable(cover, (event) => {
      if (this.takesInput) this.tap(event)
    })
    const node = create(`ion-${kind}`, '', icon, cover)
    goOnWithEnter(this, node)
    return node
  }

  override build(description: ElementDescription): void {
    super.build(description)
    // Without a checked property nothing has been shown yet, and the button would have no
    // aria-checked.
    this.show()
  }

  override getRootObject(): HTMLElement {
    // With a label, the row stands for the switch, so the text goes wherever the switch goes.
    return this.labelled?.row ?? this.domObj
  }

  protected override get ownEvents(): readonly string[] {
    return ['onChange']
  }

  setLabel(text: string): void {
    // An empty text makes no label, but it empties one that is there, and the row stays.
    if (text && !this.labelled) this.addLabel()
    if (this.labelled) this.labelled.label.textContent = text
    this.takeName()
  }

  private addLabel(): void {
    const { domObj, parent } = this
    const label = create('ion-label')
    label.id = `${this.id}-label`
    const row = create('div', `switch-row ${this.kind}-row`)
    // The row goes into the page first and then takes the switch in. The other way round, the
    // switch would have to be replaced by its own parent.
    domObj.replaceWith(row)
    row.append(domObj, label)
    hideAround(this, row)
    this.labelled = { row, label }
    // A switch with its own text fills the item.
    this.itemSide ??= 'wrapper'
    const place = parent.elements?.indexOf(this) ?? -1
    // While the switch isn't among the elements of its parent, there is no place to correct.
    if (place < 0 || !(parent instanceof Element)) return
    // The side was chosen before the label came, so its marks are removed and the parent places
    // the switch again.
    for (const side of ['item-left', 'item-right']) domObj.removeAttribute(side)
    parent.onPositionChildObject(place)
  }

  check(checked: unknown): void {
    const isUnknown = checked === null || checked === undefined || checked === ''
    // A text is on just if it is "true", so "false" is off, though Boolean would make it true.
    // Null, undefined and an empty text mean unknown, and a 0 is off.
    this.isOn = isUnknown ? undefined : typeof checked === 'string' ? checked === 'true' : Boolean(checked)
    this.show()
  }

  disable(isDisabled: boolean): void {
    Object.assign(this.domObj, { disabled: isDisabled })
    this.cover.disabled = isDisabled
    this.domObj.classList.toggle(`${this.kind}-disabled`, isDisabled)
  }

  show(): void {
    const { icon, isIndeterminate, isOn = false, kind } = this
    // An unknown value without the indeterminate property is shown as off.
    const isMixed = isIndeterminate && this.isOn === undefined
    icon.classList.toggle(`${kind}-checked`, isOn)
    icon.toggleAttribute('indeterminate', isMixed)
    this.cover.ariaChecked = isMixed ? 'mixed' : String(isOn)
  }

  override enter(name: string, value: unknown): void {
    // A value that comes in by name takes the same way as a tap, events included, but not while
    // the field is locked.
    if (name === 'checked' && this.takesInput) this.change(Boolean(value), new Event('change'))
  }

  protected tap(event: Event): void {
    haptic(this.client)
    // From unknown it goes on, as just a true goes off.
    this.change(this.isOn !== true, event)
  }

  protected change(isOn: boolean, event: Event): void {
    this.check(isOn)
    // Both go in one batch, the value before the event that may make use of it.
    this.client.mainFrame.sendEvents([
      this.changeEvent('checked', isOn),
      ...this.eventIfAsked('onChange', this.saveEvent(event)),
    ])
  }

  private takeName(): void {
    // Its own label comes first, and otherwise the one of the item around it. Without either, the
    // button gets no name here.
    const name = this.labelled?.label ?? this.domObj.closest('.item')?.querySelector('ion-label')
    // An id that the label has already is kept, as others may refer to it.
    if (name) this.cover.setAttribute('aria-labelledby', (name.id ||= `${this.id}-label`))
  }
}

export class IonCheckbox extends Switch {
  protected readonly kind = 'checkbox'
}

export class IonToggle extends Switch {
  protected readonly kind = 'toggle'
}

/** A radio button. Only its group can uncheck it. */
export class IonRadio extends Switch {
  protected readonly kind = 'radio'
  private value: unknown

  override updateElement(props: PropertySet): void {
    // The group needs the value as soon as the button is checked.
    if ('value' in props) this.value = props.value
    super.updateElement(props)
  }

  /** The group may have had the value before the button came. */
  override build(description: ElementDescription): void {
    super.build(description)
    const chosen = this.group()?.value
    // A group without a value leaves the button as its own properties say. Otherwise the group
    // decides, also against checked.
    if (chosen !== undefined) this.check(chosen === this.value)
  }

  override check(checked: unknown): void {
    const wasOn = this.isOn === true
    super.check(checked)
    // Just the step from off to on tells the group, so a repeated true doesn't choose again.
    if (this.isOn === true && !wasOn) this.group()?.choose(this.value)
  }

  /** Its group has this value now. The application side would count a button that it unchecks as chosen, too. */
  follow(value: unknown): void {
    const wasOn = this.isOn === true
    // Compared strictly: a group value of "1" doesn't choose a button with the number 1.
    this.check(value === this.value)
    // The button that loses its mark reports it. Those that were off before stay silent.
    if (wasOn && !this.isOn)
      this.client.mainFrame.sendEvents([{ ...this.changeEvent('checked', false), warn: false }])
  }

  override show(): void {
    super.show()
    this.part.mark(this.domObj.closest('.item'), 'item-radio-checked', this.isOn === true)
  }

  /** A group can be closed as a whole. */
  override get takesInput(): boolean {
    // Without a group the comparison is with undefined, so the button goes by its own state alone.
    return super.takesInput && this.group()?.takesInput !== false
  }

  protected override tap(event: Event): void {
    // A tap on a chosen button leaves it on, unlike the other switches.
    this.change(true, event)
  }

  private group(): IonList | undefined {
    let at: ElementParent | undefined = this.parent
    // Goes up until an element has the attribute of a radio group. A list without it is passed
    // over, and at the top, where the parent is no Element, there is no group.
    while (at instanceof Element && !at.domObj.hasAttribute('radio-group')) at = at.parent
    return at instanceof Element ? (at as IonList) : undefined
  }
}
