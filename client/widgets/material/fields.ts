// Fields for texts, for what is on or off, and for a number on a line.

import { plainText } from '../../../common/texts'
import { materialWidgets } from '../../../common/widgets/material'
import { declareProperties } from '../../widget'
import type { ElementDescription, PropertySet, PropertyTable } from '../../widget'
import { Input } from '../base/input'
import { create } from '../kit/create'
import { ownWords } from '../kit/ownWords'
import { rowProperties } from '../kit/tableWidgets'
import { showIcon } from './icons'

/**
 * Used instead of an empty placeholder, both when the field is created and when the app empties
 * the property.
 */
const NO_TEXT = ' '

const inputProperties = declareProperties<MDInput>({
  ...rowProperties(materialWidgets.MDInput, ({ root }: MDInput) => root),
  label: ({ label }, text: unknown) => label.replaceChildren(plainText(text ?? '')),
  // The sheet knows by its blank that the field shows nothing.
  placeholder: ({ domObj }, text: unknown) =>
    domObj.setAttribute('placeholder', plainText(text ?? '') || NO_TEXT),
  floatingLabel: ({ root }, floats: unknown) =>
    root.classList.toggle('mdl-textfield--floating-label', floats === true),
  fullWidth: ({ root }, isFull: unknown) =>
    root.classList.toggle('mdl-textfield--full-width', isFull === true),
  expandIcon({ icon, opener, root }, name: unknown) {
    showIcon(icon, name)
    opener.hidden = !name
    root.classList.toggle('mdl-textfield--expandable', Boolean(name))
  },
})

/**
 * The field itself is domObj, while root is the frame that holds it with its label, opener and
 * error line. The frame is built once and outlives a change of field.
 */
export class MDInput extends Input {
  readonly root = create('div', 'mdl-textfield')
  readonly label = create('label', 'mdl-textfield__label')
  readonly icon = create('span')
  /** Shows the field of which only an icon is seen. */
  readonly opener = create('button', 'mdl-textfield__opener', this.icon)
  private readonly error = create('span', 'mdl-textfield__error')

  override get properties(): PropertyTable {
    return inputProperties
  }

  /** Also called when the field changes its kind. */
  protected override createNode(description: ElementDescription): HTMLElement {
    const field = super.createNode(description)
    field.classList.add('mdl-textfield__input')
    if ('placeholder' in field) field.placeholder = NO_TEXT
    // On a later call the frame is already there, so just the new field is returned. The listeners
    // below therefore use this.domObj and not the field of the first call, which may have been
    // replaced.
    if (this.root.hasChildNodes()) return field
    const { error, label, opener, root } = this
    // The label finds its field by id, so it also fits a later field that carries the same one.
    label.htmlFor = this.id
    opener.hidden = true
    opener.ariaLabel = ownWords('Cerca')
    // The field appears with the focus, which may move the button away from the mouse before the click.
    opener.addEventListener('mousedown', (event) => event.preventDefault())
    opener.addEventListener('click', () => this.domObj.focus())
    // This role makes screen readers announce the message when it appears.
    error.role = 'alert'
    error.id = `${this.id}-error`
    root.append(opener, create('div', 'mdl-textfield__holder', field, label), error)
    this.errorLine = {
      // An empty or missing message undoes all three marks: the text, the link from the field to
      // it, and the class on the frame.
      showError: (message) => {
        error.textContent = message ?? ''
        if (message) this.domObj.setAttribute('aria-describedby', error.id)
        else this.domObj.removeAttribute('aria-describedby')
        root.classList.toggle('is-invalid', Boolean(message))
      },
    }
    return field
  }

  override getRootObject(): HTMLElement {
    return this.root
  }
}

const sliderProperties = declareProperties(rowProperties(materialWidgets.MDSlider))

export class MDSlider extends Input {
  override get properties(): PropertyTable {
    return sliderProperties
  }

  protected override createNode(): HTMLElement {
    // The description is not passed on, so whatever type it names, the node begins as a range. The
    // class set next replaces those the base may have given.
    const node = super.createNode({ id: this.id, type: 'range' })
    node.className = 'mdl-slider'
    return node
  }

  override updateElement(props: PropertySet): void {
    // A later type from the app is turned back into range. Updates that do not name a type pass
    // through untouched.
    super.updateElement('type' in props ? { ...props, type: 'range' } : props)
  }

  override build(description: ElementDescription): void {
    super.build({ type: 'range', ...description })
  }
}

const toggleProperties = declareProperties<MDToggle>({
  ...rowProperties(materialWidgets.MDToggle, ({ root }: MDToggle) => root),
  label: (toggle, text: unknown) => toggle.setLabel(plainText(text ?? '')),
})

/**
 * The app's type has two sides here: the kind, such as 'switch' or 'icon-toggle', sets the look
 * and role, while the field beneath is just a radio button or a checkbox.
 */
export class MDToggle extends Input {
  private readonly text = create('span', 'mdl-toggle__label')
  readonly root = create('label', 'mdl-toggle')
  private kind = ''
  private label = ''

  override get properties(): PropertyTable {
    return toggleProperties
  }

  override build(description: ElementDescription): void {
    // The spread comes second, so checkbox holds only where the description names no type.
    super.build({ type: 'checkbox', ...description })
  }

  protected override createNode(): HTMLElement {
    const field = super.createNode({ id: this.id })
    field.className = 'mdl-toggle__input'
    this.root.append(field, this.text)
    return field
  }

  override getRootObject(): HTMLElement {
    return this.root
  }

  /** The group of radio buttons has its name in the page. */
  override updateElement({ group, type, checked, ...props }: PropertySet): void {
    // The kind has to be set before the other properties: a label in the same update is drawn by
    // setLabel, which asks for the kind. A type of null counts as checkbox.
    if (type !== undefined) this.setKind(plainText(type ?? 'checkbox'))
    // Properties that were not given are left out and not passed as undefined. The text 'false'
    // needs its own comparison, since Boolean('false') is true.
    super.updateElement({
      ...props,
      ...(type !== undefined && { type: fieldOf(type) }),
      ...(group !== undefined && { radioGroup: group }),
      ...(checked !== undefined && {
        checked: typeof checked === 'string' ? checked === 'true' : Boolean(checked),
      }),
    })
  }

  /**
   * For an icon toggle the text is the name of an icon: 'star_border' draws that icon and gives
   * the field the spoken name 'star border'. Other kinds show the text itself. It is kept so that
   * setKind can draw it again.
   */
  setLabel(text: string): void {
    this.label = text
    const isIcon = this.kind === 'icon-toggle'
    const icon = create('span')
    if (isIcon) showIcon(icon, text)
    this.text.replaceChildren(isIcon ? icon : text)
    this.domObj.ariaLabel = isIcon ? text.replaceAll('_', ' ') : null
  }

  private setKind(kind: string): void {
    this.root.classList.remove(`mdl-${this.kind}`)
    this.root.classList.add(`mdl-${kind}`)
    this.kind = kind
    this.domObj.role = kind === 'switch' ? kind : null
    // Comes last, as the same label may have to change from text to icon or back under the new
    // kind.
    this.setLabel(this.label)
  }
}

/**
 * 'switch' and 'icon-toggle' are checkboxes too.
 */
const fieldOf = (kind: unknown): string => (kind === 'radio' ? 'radio' : 'checkbox')
