// Every kind of field: a line of text, a number, a date, a choice, a file, a longer text, and text to read only.

import autosize from 'autosize'
import type { ClientEvent, PropertyChange } from '../../../common/protocol'
import { plainText } from '../../../common/texts'
import { nextTurn } from '../../../common/turns'
import { isRecord } from '../../../common/values'
import { declareCommands } from '../../commands/clientObject'
import type { ElementDescription, PropertySet } from '../../element/description'
import { Element, elementCommands } from '../../element/element'
import { isHalfDate } from '../../element/errors'
import type { PropertyChangeOptions } from '../../element/attributes'
import { holdCaret } from '../../input/caret'
import { ROW } from '../../input/seenTaps'
import { takeCommandKey } from './commandKey'
import { SelectionWatch, listenToField, selectionOf } from './inputEvents'
import { takeOptions } from './inputOptions'
import { editedProperty, errorText, fieldText, isField } from './inputValue'
import { NumberField } from './numberField'

const inputCommands = declareCommands<Input>(
  ['getSelection', 'setSelection', 'copySelection'],
  elementCommands,
)

const TAGS: ReadonlyMap<unknown, string> = new Map([
  ['static', 'p'],
  ['textarea', 'textarea'],
  ['select', 'select'],
])
/** The browser changes or drops values that don't fit these properties. They are therefore set before the value. */
const CONSTRAINTS = ['type', 'min', 'max', 'step', 'maxLength', 'multiple', 'pattern']
/** Marks that stand for a password. The application side never sends the password itself. */
const PASSWORD_MARKS = /^§+$/

export class Input extends Element {
  /** The field's value, as the application side or the user has last set it. */
  value: unknown
  /** A longer text that grows with its content. */
  autosize: boolean | undefined
  /** The user has typed what the application side doesn't know yet. */
  isTyping = false
  /** The user has typed something and is still in the field. */
  isEditing = false
  /** What makes it a field for numbers. */
  number: NumberField | undefined
  /** Ends with it, whatever becomes of it. */
  lastUpload: Promise<unknown> = Promise.resolve()
  /** The value has changed meanwhile, which the user hasn't seen. */
  private isBehind = false
  private isListening = false
  private reported: string | undefined
  private edits = 0
  private selection: SelectionWatch | undefined

  override get commands(): ReadonlySet<string> {
    return inputCommands
  }

  override build(description: ElementDescription): void {
    super.build(description)
    const { browserName, isMobile } = this.client.mainFrame.device
    // The browser's list of earlier entries would cover the app's own list.
    if (browserName === 'Chrome' && !isMobile && !this.domObj.hasAttribute('autocomplete'))
      this.domObj.setAttribute('autocomplete', 'off')
  }

  /** The tag of the node for this type of field. */
  getDOMObjectType(type: unknown): string {
    return TAGS.get(type) ?? 'input'
  }

  protected override createNode(description: ElementDescription): HTMLElement {
    const node = document.createElement(this.getDOMObjectType(description.type))
    if (this.client.clientRole === 'ro') node.setAttribute('readonly', '')
    if (node instanceof HTMLInputElement) node.addEventListener('focus', () => clearPasswordMarks(node))
    return node
  }

  override updateElement(props: PropertySet): void {
    if (props.dataTurn !== undefined && props.dataTurn !== (this.dataTurn ?? 0)) this.leaveRecord()
    this.purgeMyProp(props)
    takeCommandKey(this, props)
    // What browsers call otherwise.
    if (props.type === 'datetime') props.type = 'datetime-local'
    if (props.type !== undefined) this.changeType(props.type)
    const hasNewOptions = takeOptions(this.domObj, props)
    this.takeAttribute(props, 'radioGroup', 'name')
    this.takeAttribute(props, 'dontHoldCaret', 'dontholdcaret')
    const isNewRange =
      !this.isTyping && this.domObj.matches('[type=range]') && CONSTRAINTS.some((name) => name in props)
    this.applyConstraints(props)
    if ('value' in props) {
      this.value = props.value
      this.isBehind = this.isHeld(props)
    }
    // Otherwise the first of new choices would look as if it were chosen, and a range keep what it has cut off.
    if (('value' in props && !this.isBehind) || ((hasNewOptions || isNewRange) && this.value !== undefined))
      this.showValue()
    delete props.value
    const height = isRecord(props.style) ? props.style.height : undefined
    if (height !== undefined && height !== 'auto') this.stopGrowing()
    super.updateElement(props)
    if (height === 'auto') this.startGrowing()
  }

  protected override get ownEvents(): readonly string[] {
    return ['onChange', 'onInput', 'onSelectionChange', 'onUpload']
  }

  override attachEvents(events: readonly string[] = []): void {
    super.attachEvents(events)
    this.isListening = true
    listenToField(this, this.domObj, this.asked)
  }

  /** The node that has the limits of what can be entered. */
  get limits(): HTMLElement {
    return this.number?.limits ?? this.domObj
  }

  /** What the user has entered, as events with the error text and the value. */
  changeValueEvent(): ClientEvent[] {
    if (!isField(this.domObj)) return []
    const { name, value } = editedProperty(this.domObj, this.number)
    if (name === 'value') this.value = value
    this.reported = this.currentState()
    this.isTyping = this.isBehind = false
    const change = this.changeEvent(name, value)
    Object.assign(change.content as PropertyChange, { edit: ++this.edits })
    return [this.changeEvent('errorText', errorText(this.domObj)), change]
  }

  /** The user has left the field. Where he has changed nothing, he finds what others have. */
  leave(): void {
    this.isEditing = false
    if (!this.isBehind) return
    this.isTyping = this.isBehind = false
    this.showValue()
  }

  /** Whether the application side doesn't know the field's present state yet. */
  hasNews(): boolean {
    return this.reported !== this.currentState()
  }

  /** The browser treats the field as invalid until the message is cleared. */
  override setError(message: string | undefined, fromServer = false): void {
    super.setError(message, fromServer)
    this.tellBrowser(message)
  }

  override checkError(final = false): void {
    // The older message would hide what the browser says of the new value.
    this.tellBrowser('')
    super.checkError(final)
  }

  /** Enters a text in the way in which a user types it, letter by letter. */
  override setProperty(options: PropertyChangeOptions): void {
    const { propName, propValue } = options
    if (propName === 'value' && typeof propValue === 'string') {
      for (let length = 1; length <= propValue.length; length++)
        super.setProperty({ ...options, propValue: propValue.slice(0, length), events: ['input'] })
    }
    const isEdit = propName === 'value' || propName === 'checked'
    super.setProperty(isEdit ? { ...options, events: ['change'] } : options)
  }

  getSelection(cbId: unknown): void {
    this.sendResult(selectionOf(this.domObj), cbId)
  }

  setSelection(start: number, end: number): void {
    const field = this.domObj as HTMLInputElement
    // Dates, for example, have no selection.
    if (isField(field) && field.selectionStart !== null) field.setSelectionRange?.(start, end)
  }

  copySelection(action: string | null | undefined, cbId: unknown): void {
    this.sendResult(document.execCommand(action ?? 'copy'), cbId)
  }

  checkSelection(): void {
    if (isField(this.domObj)) (this.selection ??= new SelectionWatch()).check(this, this.domObj)
  }

  override visibilityChanged(visible: boolean): void {
    if (visible && this.autosize) autosize.update(this.domObj)
    super.visibilityChanged(visible)
  }

  override close(firstLevel = false, triggerAnimation = false): void {
    this.selection?.stop()
    this.stopGrowing()
    // The row has only left the page.
    if (this.domObj.closest(ROW)) this.leaveRecord()
    super.close(firstLevel, triggerAnimation)
  }

  /** The user may have typed on while the app was answering an earlier edit. It answers the later one, too. */
  override purgeMyProp(props: PropertySet): void {
    const isTyping = this.isTyping && document.activeElement === this.domObj
    for (const [name, { clid, edit }] of Object.entries(props.replaced ?? {}))
      if (clid === this.client.id && (isTyping || edit < this.edits)) delete props[name]
    super.purgeMyProp(props)
  }

  /**
   * Somebody goes on typing behind what he reads, so "75" must not become "2105" because of another's 210. The app may empty the field,
   * and whoever shares the session types in it, too.
   */
  private isHeld({ value, clid, replaced }: PropertySet): boolean {
    if (this.isEditing && replaced?.value?.isUnfinished) return true
    const isTyping = this.isTyping && document.activeElement === this.domObj
    const isOwn = clid?.value === this.client.id
    return isTyping && (isOwn || (clid?.value === undefined && plainText(value ?? '') !== ''))
  }

  /** The field that people see knows nothing of a number's limits. */
  private tellBrowser(message: string | undefined): void {
    if (isField(this.domObj)) this.domObj.setCustomValidity(message || (this.number?.findError() ?? ''))
  }

  /** The node is replaced by another kind of field. The user must not notice that. */
  private changeType(type: unknown): void {
    const tag = this.getDOMObjectType(type)
    const before = this.domObj
    if (before.localName === tag) return
    this.stopGrowing()
    const node = this.createNode({ id: this.id, type })
    for (const { name, value } of before.attributes) if (name !== 'type') node.setAttribute(name, value)
    for (const name of this.asked) {
      const handler = name.toLowerCase()
      Reflect.set(node, handler, Reflect.get(before, handler))
    }
    before.replaceWith(node)
    this.domObj = node
    this.tooltip = this.tooltip?.moveTo(node)
    if (this.isListening) listenToField(this, node, this.asked)
    this.showValue()
  }

  /** What has been typed belongs to the record that the field has shown until now. In a form, its user goes on with the next one. */
  private leaveRecord(): void {
    // Nobody can read half a date.
    if (this.isTyping && !isHalfDate(this.domObj)) this.client.mainFrame.sendEvents(this.changeValueEvent())
    this.isTyping = this.isEditing = false
  }

  private applyConstraints(props: PropertySet): void {
    const constraints: PropertySet = {}
    for (const name of CONSTRAINTS) {
      if (props[name] === null) this.limits.removeAttribute(name)
      else if (props[name] !== undefined) constraints[name] = props[name]
      delete props[name]
    }
    const { type } = constraints
    if (this.number && type !== undefined && type !== 'number') {
      this.number = undefined
      this.domObj.inputMode = ''
    }
    if (this.number) Object.assign(this.number.limits, constraints)
    else super.updateElement(constraints)
    const { domObj } = this
    if (domObj instanceof HTMLInputElement && domObj.type === 'number') this.number = new NumberField(domObj)
  }

  private showValue(): void {
    const { domObj, value } = this
    if (!isField(domObj)) {
      super.updateElement({ innerText: fieldText('', value) })
      return
    }
    const text = fieldText(this.number ? 'number' : domObj.type, value)
    // A page may not choose a file for the user.
    if (domObj.type === 'file' && text !== '') return
    // Writing the same text again would move the caret.
    if (text === '' || domObj.value !== text) holdCaret(domObj, () => super.updateElement({ value: text }))
    if (this.number) this.tellBrowser(this.errorMessage)
    if (this.autosize) autosize.update(domObj)
  }

  private currentState(): string {
    const field = this.domObj
    return isField(field) ? JSON.stringify([errorText(field), editedProperty(field, this.number).value]) : ''
  }

  private takeAttribute(props: PropertySet, property: string, attribute: string): void {
    const value = props[property]
    delete props[property]
    if (value === null) this.domObj.removeAttribute(attribute)
    else if (value !== undefined) this.domObj.setAttribute(attribute, plainText(value))
  }

  /** The field can't be measured before it is in the page. */
  private startGrowing(): void {
    if (!(this.domObj instanceof HTMLTextAreaElement)) return
    this.autosize = true
    nextTurn(() => {
      if (this.autosize) autosize.update(autosize(this.domObj))
    })
  }

  private stopGrowing(): void {
    if (this.autosize) autosize.destroy(this.domObj)
    this.autosize = false
  }
}

/** Removes the marks, so that the user starts with an empty field. */
function clearPasswordMarks(field: HTMLInputElement): void {
  if (field.type === 'password' && PASSWORD_MARKS.test(field.value)) field.value = ''
}
