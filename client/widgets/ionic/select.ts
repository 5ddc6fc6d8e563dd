// Lets the user choose one or several values in a box over the page. Several values are one text with commas between
// them.

import type { AlertOptions } from '../../../common/popups'
import { htmlEscape, plainText } from '../../../common/texts'
import { declareProperties, Element, maskedText } from '../../widget'
import type { PropertySet, PropertyTable } from '../../widget'
import { create } from '../kit/create'
import { fieldProperties } from '../kit/field'
import { drawIcon } from '../kit/icons'
import { OptionList } from '../kit/optionList'
import { PickField } from '../kit/pickField'
import { platformOf } from '../kit/platform'
import { showAlert } from './popups/alert'

/** Properties that the box takes unchanged. */
const BOX_SETTINGS = [
  'subtitle',
  'multiple',
  'canFilter',
  'filterText',
  'maxWidth',
  'maxHeight',
  'clickToAccept',
] as const satisfies (keyof AlertOptions)[]

/**
 * An option with its value as text. Values can come as numbers, and 2 has to match the '2' in the
 * field's value.
 */
interface Choice {
  readonly value: string
  readonly text: string
}

/**
 * Kept as they come and read when needed: most when the box opens, `placeholder` and `useChips`
 * with each drawing of the field.
 */
interface Settings extends Pick<AlertOptions, 'title' | (typeof BOX_SETTINGS)[number]> {
  placeholder?: string
  okText?: string
  cancelText?: string
  /** Class words or styles of the box. */
  popupClass?: string
  /** The box opens over the field. */
  inplace?: boolean
  /**
   * Has an effect only while something is chosen and its text isn't masked.
   */
  useChips?: boolean
}

/**
 * Makes the setter for one setting. A null is stored as undefined, so the usual text applies
 * again: `okText: null` brings back 'Ok'.
 */
const store =
  (name: keyof Settings) =>
  ({ settings }: IonSelect, value: unknown): void =>
    void Object.assign(settings, { [name]: value ?? undefined })

const properties = declareProperties<IonSelect>({
  ...fieldProperties,
  ...Object.fromEntries(
    ([...BOX_SETTINGS, 'okText', 'cancelText', 'popupClass', 'inplace', 'useChips'] as const).map((name) => [
      name,
      store(name),
    ]),
  ),
  placeholder: store('placeholder'),
  placeHolder: store('placeholder'),
  // The title heads the box and also names the field for screen readers.
  title: (select, title: unknown) => {
    select.settings.title = plainText(title ?? '')
    select.field.setName(select.settings.title)
  },
  disabled: ({ field, domObj }, isDisabled: unknown) => {
    Object.assign(domObj, { disabled: isDisabled === true })
    field.disable(isDisabled === true)
  },
  // Only reached if neither value, options nor `multiple` come in the same update, since
  // `updateElement` then drops this property and derives the text itself.
  selectedText: (select, text: unknown) => (select.selectedText = plainText(text ?? '')),
})

/**
 * The value is the leading state, and the text is derived from it and the options. Changes by the
 * application come through `updateElement`, those by the user through `change`. Both use `take` to
 * store and `show` to draw, but differ in what they report.
 */
export class IonSelect extends Element {
  field!: PickField
  /**
   * Text in every case, with '' for nothing chosen and '3,1,2' for several values.
   */
  value = ''
  selectedText = ''
  readonly settings: Settings = {}
  private readonly list = new OptionList()

  override get properties(): PropertyTable {
    return properties
  }

  protected override createNode(): HTMLElement {
    this.field = new PickField(this, {
      tag: 'ion-select',
      kind: 'select',
      onOpen: () => this.open(),
      onClear: () => this.change(''),
    })
    this.field.text.after(create('div', 'select-icon', create('div', 'select-icon-inner')))
    return this.field.root
  }

  override updateElement(props: PropertySet): void {
    this.purgeMyProp(props)
    // Must come before `take`, which looks the value up in these options.
    const hasOptions = this.list.take(props)
    // The defaults let a new list be matched with the old value, so choices may come later. They
    // stand in for undefined only: a null value goes on and empties the field.
    const { value = this.value, multiple = this.settings.multiple } = props
    const isNew = hasOptions || 'value' in props || 'multiple' in props
    delete props.value
    // The options already have the text.
    if (isNew) delete props.selectedText
    // Has to be set before `take`, since it decides how the value is read: '3,1,2' is three values
    // with it, and a single unknown one without it.
    this.settings.multiple = multiple === true
    if (isNew) {
      const before = this.selectedText
      this.take(plainText(value ?? ''))
      // Only the text is reported. The application has sent the value itself but can't know which
      // text belongs to it.
      if (this.selectedText !== before) this.client.mainFrame.sendEvents([this.textChange()])
    }
    // After `take`, which removes an old error, so that an `errorText` from the same update
    // remains.
    super.updateElement(props)
    // Comes last because placeholder, chips and mask may have changed in the line before.
    this.show()
  }

  protected override get ownEvents(): readonly string[] {
    return ['onChange']
  }

  /**
   * Stores the value even if no option has it. The text is then empty until a fitting option
   * arrives.
   */
  private take(value: string): void {
    this.value = value
    this.selectedText = this.chosen()
      .map(({ text }) => text)
      .join(', ')
    this.checkError(true)
  }

  override enter(name: string, value: unknown): void {
    if (name === 'value') this.change(plainText(value))
  }

  /** The user has changed the value. */
  private change(value: string): void {
    // The one gate for everything the user does: the box, the clear button, the chips and `enter`.
    if (!this.takesInput) return
    this.take(value)
    this.show()
    this.client.mainFrame.sendEvents([
      this.changeEvent('value', value),
      this.textChange(),
      ...this.eventIfAsked('onChange'),
    ])
  }

  /** The event for the changed text. A hidden or disabled field doesn't report it. */
  private textChange() {
    return { ...this.changeEvent('selectedText', this.selectedText), warn: false }
  }

  /**
   * Splitting an empty text would give one empty value, so '' is handled apart. With `multiple`,
   * the options' own values must be free of commas. Otherwise a comma is an ordinary character.
   */
  private values(): string[] {
    if (!this.settings.multiple) return [this.value]
    return this.value === '' ? [] : this.value.split(',')
  }

  private get options(): readonly Choice[] {
    return this.list.options.map(({ v, n }) => ({ value: plainText(v ?? ''), text: n }))
  }

  /**
   * The result has the order of the list and not of the value: '3,1,2' gives 1, 2, 3. A value that
   * occurs twice counts once.
   */
  private chosen(): Choice[] {
    const values = new Set(this.values())
    return this.options.filter(({ value }) => values.has(value))
  }

  private show(): void {
    const { field, settings, selectedText } = this
    const text = maskedText(this, selectedText)
    field.show(text, plainText(settings.placeholder ?? ''))
    // A masked text differs from the real one, and then there are no chips, which would show the
    // names.
    const hasChips = settings.useChips === true && text !== '' && text === selectedText
    field.text.classList.toggle('has-chips', hasChips)
    // Replaces the plain text that `field.show` has just written, so it has to come after it.
    if (hasChips) field.text.replaceChildren(...this.chosen().map((option) => this.createChip(option)))
    // The chips contain buttons. Their names aren't part of the value that is read out.
    field.text.ariaLabel = hasChips ? selectedText : null
    field.mark({ hasValue: this.value !== '' })
  }

  private createChip({ value, text }: Choice): HTMLElement {
    const platform = platformOf(this.client)
    const icon = create('ion-icon')
    icon.className = drawIcon(this.client, icon, 'close-circle')
    const button = create('button', 'disable-hover button button-clear', create('span', 'button-inner', icon))
    button.ariaLabel = `Togli ${text}`
    button.addEventListener('click', (event) => {
      // The chip lies inside the field, so the tap must not go further up and count as one on the
      // field.
      event.stopPropagation()
      // Filters the value and not the text, so the rest keeps its order: '3,1,2' without '2' is
      // '3,1'.
      this.change(
        this.values()
          .filter((other) => other !== value)
          .join(','),
      )
      // Drawing the field again has removed the button that was tapped, and the focus would be
      // lost with it.
      this.field.cover.focus()
    })
    return create('ion-chip', `chip chip-${platform}`, create('ion-label', '', text), button)
  }

  private open(): void {
    const { client, options, settings } = this
    // Values without an option have no line in the box, so confirming drops them.
    const values = new Set(this.values())
    const type = settings.multiple ? 'checkbox' : 'radio'
    showAlert(
      client,
      {
        ...Object.fromEntries(BOX_SETTINGS.map((name) => [name, settings[name]])),
        // The star says that the field must be filled.
        title: settings.title || htmlEscape(this.field.name.replace(/ \*$/, '')),
        ...(settings.popupClass && { style: settings.popupClass }),
        ...(settings.inplace && { rect: this.placeOfBox() }),
        inputs: options.map(({ value, text }) => ({
          type,
          id: value,
          label: text,
          checked: values.has(value),
        })),
        buttons: [settings.cancelText ?? 'Cancel', settings.okText ?? 'Ok'],
      },
      (button, chosen = {}) => {
        // Buttons are counted from 0 in the order given above, so 1 confirms. Any other way out
        // leaves the value alone.
        if (button !== 1) return
        // With several values, `chosen` has a flag for each id. JavaScript lists whole-number keys
        // in ascending order, so '3,1' comes back as '1,3'.
        const ids = Object.keys(chosen).filter((id) => chosen[id] === true)
        // A single choice comes under `value`. Confirming without one gives '', the same as an
        // emptied field.
        this.change(settings.multiple ? ids.join(',') : plainText(chosen.value ?? ''))
      },
    )
  }

  /** The box opens below the field. One with a title opens over it, since the title says what the field is. */
  private placeOfBox(): NonNullable<AlertOptions['rect']> {
    const { domObj, client, settings } = this
    // Inside an input wrapper the box is placed by the whole wrapper, elsewhere by the field
    // itself.
    const anchor = domObj.closest('.input-wrapper') ?? domObj
    const { left, top, width, height } = anchor.getBoundingClientRect()
    const root = client.root.getBoundingClientRect()
    // Only a title that was set counts, not the field's name that `open` uses in its place.
    const hasHead = Boolean(settings.title || settings.subtitle)
    // Relative to the client's root, which may not begin at the window's corner. With the field at
    // 200, the root at 50 and a height of 40, the top is 190, or 150 with a head.
    return { left: left - root.left, top: top - root.top + (hasHead ? 0 : height), width }
  }
}
