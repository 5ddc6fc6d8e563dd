// Forms, and fields with a label, a help text and a state.

import { plainText } from '../../../common/texts'
import { bootstrapWidgets } from '../../../common/widgets/bootstrap'
import type { PickerOptions } from '../../../common/widgets/bootstrap'
import { declareProperties } from '../../widget'
import type { ElementDescription, PropertySet, PropertyTable } from '../../widget'
import { Input } from '../base/input'
import { create } from '../kit/create'
import { fromRow, rowProperties } from '../kit/tableWidgets'
import { DatePicker, readPickerOptions } from './datePicker'
import { showIcon } from './icons'

export class BSForm extends fromRow(bootstrapWidgets.BSForm) {
  protected override get ownEvents(): readonly string[] {
    return [...super.ownEvents, 'onSubmit']
  }

  protected override createNode(description: ElementDescription): HTMLElement {
    const form = super.createNode(description)
    // The browser would leave the page.
    form.addEventListener('submit', (event) => {
      event.preventDefault()
      this.client.mainFrame.sendEvents(this.eventIfAsked('onSubmit', { type: event.type }))
    })
    return form
  }
}

const STATE_ICONS: Readonly<Record<string, string>> = {
  success: 'ok-sign',
  warning: 'warning-sign',
  error: 'remove-sign',
}
const WIDTHS = ['xs', 'sm', 'md', 'lg'] as const
const ALL_COLUMNS = 12
/** In the browser's steps of time. */
const MINUTE = 60

const keep = (name: string) => (input: BSInput, value: unknown) => {
  input.look.set(name, value)
  input.hasNewLook = true
}

const inputProperties = declareProperties<BSInput>({
  ...rowProperties(bootstrapWidgets.BSInput),
  datePicker: (input, hasPicker: unknown) => (input.hasPicker = hasPicker === true),
  pickerOptions(input, given: unknown) {
    const options = readPickerOptions(given)
    const { minDate: min, maxDate: max, stepping, ...others } = options
    input.updateElement({ min: min ?? null, max: max ?? null, step: stepping ? stepping * MINUTE : null })
    input.pickerOptions = Object.keys(others).length > 0 ? options : undefined
  },
  ...Object.fromEntries(
    ['label', 'helpText', 'formGroup', 'height', 'state', 'feedback', 'inline', ...WIDTHS].map((name) => [
      name,
      keep(name),
    ]),
  ),
})

let commands: ReadonlySet<string> | undefined

export class BSInput extends Input {
  /** What the screen has said of the parts around the field. */
  readonly look = new Map<string, unknown>()
  /** A field that only gets another value keeps the parts around it. */
  hasNewLook = true
  hasPicker = false
  /** Those that the browser's picker doesn't have, and all others. */
  pickerOptions: PickerOptions | undefined
  private picker: DatePicker | undefined
  /** What the screen says. A picker makes its field read-only, too. */
  private isReadOnly = this.client.clientRole === 'ro'
  private readonly root = create('div')
  private readonly columns = create('div')
  private readonly label = create('label')
  private readonly help = create('p', 'help-block')
  private readonly mark = create('span')
  private isArranged = false

  override get properties(): PropertyTable {
    return inputProperties
  }

  override get commands(): ReadonlySet<string> {
    return (commands ??= new Set([...super.commands, 'showPicker']))
  }

  /** Also called when the field changes its kind. */
  protected override createNode(description: ElementDescription): HTMLElement {
    const field = super.createNode(description)
    field.addEventListener('click', () => {
      if (this.hasPicker && !this.picker) this.showPicker()
    })
    if (!this.isArranged) this.arrange(field)
    this.hasNewLook = true
    return field
  }

  private get isChoice(): boolean {
    return this.domObj.matches('[type=checkbox], [type=radio]')
  }

  /** The parts around the field stay the same, so that its focus and its caret do, too. */
  private arrange(field: HTMLElement): void {
    const { columns, help, label, mark, root } = this
    this.isArranged = true
    this.errorLine = { showError: () => this.showLook() }
    label.htmlFor = this.id
    help.id = `${this.id}-help`
    help.setAttribute('kit', 'bootstrap')
    const group = this.parent.domObj
    // In a group the field itself must be one of the parts.
    if (group.matches('.input-group')) {
      group.before(label)
      group.after(help)
      return
    }
    columns.append(field, mark)
    root.append(label, columns, help)
  }

  override getRootObject(): HTMLElement {
    return this.root.contains(this.domObj) ? this.root : this.domObj
  }

  override updateElement(props: PropertySet): void {
    if (props.type !== undefined) this.hasNewLook = true
    if (props.readOnly !== undefined) this.isReadOnly = props.readOnly === true
    super.updateElement(props)
    this.keepPicker()
    if (this.hasNewLook) this.showLook()
  }

  /** The field becomes another one when it changes its kind. */
  private keepPicker(): void {
    const { domObj, hasPicker, isReadOnly, picker } = this
    const field = domObj instanceof HTMLInputElement ? domObj : undefined
    const options = field && hasPicker && !isReadOnly ? this.pickerOptions : undefined
    if (picker?.field !== field || picker?.options !== options) {
      picker?.close()
      this.picker = field && options && new DatePicker(field, options)
    }
    if (field && (hasPicker || picker)) field.readOnly = isReadOnly || options !== undefined
  }

  showPicker(): void {
    const { domObj, picker } = this
    if (picker) picker.open()
    else if (domObj instanceof HTMLInputElement && !domObj.readOnly && !domObj.disabled) domObj.showPicker()
  }

  override close(firstLevel?: boolean, triggerAnimation?: boolean): void {
    this.picker?.close()
    this.label.remove()
    this.help.remove()
    super.close(firstLevel, triggerAnimation)
  }

  /** An error takes the place of the help text and of the state for as long as it lasts. */
  private showLook(): void {
    const { domObj, errorMessage, help, isChoice, label, look } = this
    this.hasNewLook = false
    const text = errorMessage || look.get('helpText')
    label.textContent = plainText(look.get('label') ?? '')
    label.hidden = !label.textContent
    help.role = errorMessage ? 'alert' : null
    help.textContent = plainText(text ?? '')
    help.hidden = !text
    if (text) domObj.setAttribute('aria-describedby', help.id)
    else domObj.removeAttribute('aria-describedby')
    const isText = domObj.localName === 'p'
    domObj.classList.toggle('form-control-static', isText)
    domObj.classList.toggle('form-control', !isText && !isChoice)
    for (const size of ['sm', 'lg']) domObj.classList.toggle(`input-${size}`, size === look.get('height'))
    this.showColumns()
    this.showState(errorMessage ? 'error' : look.get('state'))
  }

  private showColumns(): void {
    const { columns, domObj, help, isChoice, label, look, root } = this
    const height = look.get('height')
    const isHorizontal = this.parent.domObj.closest('.form-horizontal') !== null
    const width = WIDTHS.find((name) => look.get(name))
    const count = Number(width && look.get(width))
    columns.className = width ? `col-${width}-${count}` : ''
    label.className = isChoice ? '' : 'control-label'
    if (isHorizontal && width) {
      if (isChoice) columns.classList.add(`col-${width}-offset-${ALL_COLUMNS - count}`)
      else label.classList.add(`col-${width}-${ALL_COLUMNS - count}`)
    }
    if (!root.contains(domObj)) return
    // The text of a choice stands after it.
    if (isChoice) columns.append(label)
    else root.prepend(label)
    // Beside the label, an error stands below its field.
    if (isHorizontal && width && !isChoice) columns.append(help)
    else root.append(help)
    const words = {
      field: true,
      'form-group': look.get('formGroup') === true,
      choice: isChoice,
      inline: isChoice && look.get('inline') === true,
      'form-group-sm': isHorizontal && height === 'sm',
      'form-group-lg': isHorizontal && height === 'lg',
    }
    for (const [word, isThere] of Object.entries(words)) root.classList.toggle(word, isThere)
  }

  /** In a group of fields the state is shown on the whole group. */
  private showState(state: unknown): void {
    const { domObj, look, mark, parent, root } = this
    const outer = root.contains(domObj) ? root : parent.domObj.parentElement
    const icon = typeof state === 'string' && look.get('feedback') === true ? STATE_ICONS[state] : undefined
    for (const known of Object.keys(STATE_ICONS)) outer?.classList.toggle(`has-${known}`, known === state)
    outer?.classList.toggle('has-feedback', icon !== undefined)
    mark.hidden = icon === undefined
    if (icon) showIcon(mark, icon, 'form-control-feedback')
  }
}
