// A field that suggests choices for what the user types. It has a value, and shows the text of that value. The page
// knows the choices, or the application side finds some for each typed text.

import { plainText } from '../../../common/texts'
import { nextTurn } from '../../../common/turns'
import { isRecord } from '../../../common/values'
import { declareCommands, declareProperties, Element, elementCommands, maskedText } from '../../widget'
import type { PropertySet, PropertyTable } from '../../widget'
import { Combo } from '../kit/combo'
import type { ComboEntry, ComboOptions } from '../kit/combo'
import { create } from '../kit/create'
import { Field, fieldProperties } from '../kit/field'
import { goOnWithEnter } from '../kit/focusChain'
import { isSameValue, OptionList } from '../kit/optionList'
import type { Option, Places } from '../kit/optionList'

const SWITCHES = [
  /** Lets the user enter a text that isn't among the choices. */
  'acceptNewValues',
  /** Such a text counts as soon as the user leaves the field. A value that is on no list is shown as it is. */
  'takesTyped',
  /** When the user leaves the field, it takes the selected choice, or the first one. */
  'autoAccept',
  /** Shows all choices when the user taps the field. */
  'openOnFocus',
  /** Adds an empty choice. */
  'allowNull',
  /** Keeps the list open when the user leaves the field. */
  'dontClose',
  /** The user can't type, only choose. */
  'noFilter',
] as const
type Switch = (typeof SWITCHES)[number]

const properties = declareProperties<IonAutoComplete>({
  ...fieldProperties,
  ...Object.fromEntries(
    SWITCHES.map((name) => [
      name,
      (field: IonAutoComplete, isOn: unknown) => field.turn(name, isOn === true),
    ]),
  ),
  readOnly: (field, isReadOnly: unknown) => field.lock(isReadOnly === true),
  backdrop: (field, sides: unknown) => (field.backdrop = sides as ComboOptions['backdrop']),
  comboClass: (field, words: unknown) => (field.comboClass = plainText(words ?? '')),
})

const commands = declareCommands<IonAutoComplete>(['openCombo', 'setSelection'], elementCommands)

/** This text asks the application side for all choices. */
const ALL = ' '

export class IonAutoComplete extends Element {
  field!: Field
  declare domObj: HTMLInputElement
  value: unknown = ''
  backdrop: ComboOptions['backdrop'] = 'combo'
  comboClass = ''
  private readonly on = new Set<Switch>()
  private readonly arrow = create('div', 'select-icon', create('div', 'select-icon-inner'))
  private readonly choices = new OptionList(placesByName)
  private combo: Combo | undefined
  /** True when the application side finds the choices. */
  private asksForChoices = false
  /** A text that the application side shows in the field while the user types nothing. */
  private filter: string | undefined
  /** The choice that gave the value its text. The user may since have searched for others. */
  private known: Option | undefined
  /** The choices that were there before a search. What it finds has no names for other values. */
  private beforeSearch: readonly Option[] = []
  /** The field's text when it was last read. */
  private text = ''
  /** The user is choosing. The list itself may be hidden while there are no choices. */
  private isOpen = false
  /** The text for which the list was last opened. */
  private wanted = ''
  /**
   * The application side is finding choices for the text. Those that are shown fit an earlier one. This can outlast the
   * list: the user may take one of them before the answer comes.
   */
  private isFinding = false
  /** The user has gone on before there were choices. The field takes the first one when they come. */
  private takesFirst = false
  private isRefreshing = false
  private isLocked = false

  override get commands(): ReadonlySet<string> {
    return commands
  }

  override get properties(): PropertyTable {
    return properties
  }

  override getRootObject(): HTMLElement {
    return this.field.root
  }

  protected override createNode(): HTMLElement {
    const node = create('input', 'text-input')
    node.id = this.id
    node.autocomplete = 'off'
    this.field = new Field(this, node, { tag: 'ion-input', kind: 'input', onClear: () => this.clear() })
    const { root } = this.field
    root.classList.add('ion-autocomplete')
    node.addEventListener('input', () => this.onType())
    node.addEventListener('focus', () => (this.takesFirst = false))
    node.addEventListener('blur', () => this.onLeave())
    node.addEventListener('keydown', (event) => this.onKey(event))
    root.addEventListener('click', () => this.onTap())
    goOnWithEnter(this, root)
    return node
  }

  protected override get ownEvents(): readonly string[] {
    return ['onChange', 'onFilter']
  }

  override attachEvents(events: readonly string[] = []): void {
    super.attachEvents(events)
    this.asksForChoices ||= events.includes('onFilter')
  }

  override updateElement(props: PropertySet): void {
    this.purgeMyProp(props)
    const { value, filter, selectedText, errorText, list, data, clid } = props
    for (const name of ['value', 'filter', 'selectedText', 'errorText']) delete props[name]
    const hasTable = isRecord(data) && Boolean(data.columns)
    if (hasTable) this.asksForChoices = true
    const isAnswer = this.isOpen || this.isFinding
    if ((hasTable || list !== undefined) && !isAnswer) this.beforeSearch = []
    if (this.choices.take(props)) this.refresh()
    if (props.disabled === true) this.hide()
    super.updateElement(props)
    if (value !== undefined) {
      this.filter = undefined
      this.setValue(value)
      // The value was changed in another renderer.
      if (clid) this.hide()
    }
    if (filter !== undefined) this.filter = plainText(filter ?? '')
    const text = selectedText ?? filter
    if (text !== undefined) this.showText(plainText(text ?? ''))
    // It is about the new value.
    if (errorText !== undefined) super.updateElement({ errorText })
  }

  turn(name: Switch, isOn: boolean): void {
    if (isOn) this.on.add(name)
    else this.on.delete(name)
    if (name === 'noFilter') this.lock(this.isLocked)
    if (name !== 'openOnFocus') return
    if (isOn) this.field.root.append(this.arrow)
    else this.arrow.remove()
  }

  /** Where there is no filter nobody types, but people can choose. */
  protected override get isForReading(): boolean {
    return this.isLocked
  }

  lock(isLocked: boolean): void {
    this.isLocked = isLocked
    this.domObj.readOnly = isLocked || this.on.has('noFilter')
  }

  /** Opens the list for a text. Without a text, only the page around the list is dimmed. */
  openCombo(text?: string | null, takesFocus = false): void {
    if (takesFocus) this.domObj.focus()
    if (typeof text === 'string') this.open(text)
    else this.dim()
  }

  setSelection(start: number, end: number): void {
    this.domObj.setSelectionRange(start, end)
  }

  override close(firstLevel?: boolean, triggerAnimation?: boolean): void {
    this.hide()
    super.close(firstLevel, triggerAnimation)
  }

  override enter(name: string, value: unknown): void {
    if (name === 'value' && this.takesInput) this.choose({ v: this.optionOf(value)?.v ?? value, n: '' })
  }

  // --- What the user does ---

  private onType(): void {
    const { value: text } = this.domObj
    if (text === this.text) return
    this.showText(text)
    if (this.asksForChoices) this.ask(text)
    else this.open(text)
  }

  private onTap(): void {
    this.domObj.focus()
    // After a text for which nothing was found, all choices are offered again.
    const isBusy = this.isOpen && (this.isFinding || this.combo?.isShowing)
    if (this.on.has('openOnFocus') && !isBusy && this.takesInput) this.openAll()
  }

  private onLeave(): void {
    if (!this.isOpen || this.on.has('dontClose')) return
    if (this.isNewText()) this.choose(this.typedEntry())
    else if (this.on.has('autoAccept')) this.accept()
    else this.dismiss()
  }

  private onKey(event: KeyboardEvent): void {
    const { key } = event
    if (!this.takesInput) return
    const isShowing = this.combo?.isShowing === true
    const isArrow = key === 'ArrowDown' || key === 'ArrowUp'
    if (isArrow && isShowing) this.move(key === 'ArrowDown' ? 'down' : 'up')
    else if (isArrow) this.open('')
    else if (key === 'Enter' && isShowing && !event.isComposing) this.accept()
    else if (key === 'Escape' && this.isOpen) this.dismiss()
    else return
    event.preventDefault()
    event.stopPropagation()
  }

  private clear(): void {
    if (!this.takesInput) return
    this.domObj.value = ''
    if (this.on.has('allowNull')) this.choose({ v: null, n: '' })
    else if (this.on.has('openOnFocus')) this.onType()
    else if (this.text !== '') {
      this.showText('')
      this.dim()
    }
    this.domObj.focus()
  }

  private isNewText(): boolean {
    const takes = this.on.has('acceptNewValues') && this.on.has('takesTyped')
    return takes && this.typed !== undefined
  }

  /** What stands in the field, unless it is the text of the value. */
  protected get typed(): string | undefined {
    const { text, value } = this
    return text === (this.optionOf(value)?.n ?? plainText(value ?? '')) ? undefined : text
  }

  private typedEntry(): ComboEntry {
    const { text, choices } = this
    return choices.options.find(({ n }) => n === text) ?? { v: text, n: text, isNew: text !== '' }
  }

  /** What somebody selects himself counts, whatever else is found. */
  private move(direction: 'up' | 'down'): void {
    this.isFinding = false
    this.combo?.move(direction)
  }

  private accept(): void {
    const entry = !this.isFinding && this.combo?.isShowing ? this.combo.current : undefined
    if (entry) this.choose(entry)
    else if (this.asksForChoices && this.text !== '') {
      this.takesFirst = true
      // There may never be any, and the user must reach the page behind the list.
      this.combo?.hide()
    } else this.dismiss()
  }

  /** Shows the field's earlier text again. */
  private dismiss(): void {
    if (this.filter !== undefined) this.showText(this.filter)
    else if (!this.setValue(this.value)) this.showText('')
    // The application side knows what was typed, and must learn that it no longer counts.
    if (this.asksForChoices) this.client.mainFrame.sendEvents([this.changeEvent('filter', this.text)])
    this.hide()
  }

  private choose({ v, isNew }: ComboEntry, event?: Event): void {
    this.hide()
    if (!this.setValue(v)) this.showText('')
    this.filter = isNew ? this.text : undefined
    const news = [this.changeEvent('value', this.value), this.changeEvent('selectedText', this.text)]
    const how: object = event ? this.saveEvent(event) : { fromAccept: true }
    if (isNew) Object.assign(how, { newValue: true })
    this.client.mainFrame.sendEvents([...news, ...this.eventIfAsked('onChange', how)])
  }

  protected ask(filter: string): void {
    if (this.beforeSearch.length === 0) this.beforeSearch = this.choices.options
    this.isOpen = true
    this.isFinding = true
    this.takesFirst = false
    const { client, id } = this
    client.mainFrame.sendEvents([
      this.changeEvent('filter', filter),
      this.changeEvent('selectedText', this.text),
      { obj: id, id: 'onFilter' },
    ])
  }

  // --- The list ---

  private openAll(): void {
    if (this.asksForChoices) this.ask(ALL)
    this.open('')
  }

  private open(filter: string): void {
    this.wanted = filter
    const entries = this.entriesFor(filter)
    const exact = entries.findLastIndex(({ n }) => n !== '' && n === filter)
    const known = exact >= 0 ? exact : entries.findIndex(({ isChosen, isNew }) => isChosen || isNew)
    // People who use keys see which choice Enter would take.
    const usual = this.client.mainFrame.device.isMobile ? -1 : 0
    this.show(entries, known >= 0 ? known : usual)
  }

  /** Only dims the page around the list. The choices wait until the user types. */
  private dim(): void {
    this.wanted = this.text
    this.show([])
  }

  private entriesFor(filter: string): ComboEntry[] {
    const { text, value, on, choices } = this
    const wanted = filter.toLowerCase()
    const found: ComboEntry[] = choices.options
      .filter(({ n }) => n !== '' && n.toLowerCase().includes(wanted))
      .map((option) => ({ ...option, isChosen: isSameValue(option.v, value) }))
    if (on.has('allowNull') && (text === '' || filter === '')) return [{ v: null, n: '' }, ...found]
    const isKnown = text === '' || found.some(({ isChosen, n }) => isChosen || n === text)
    if (!on.has('acceptNewValues') || isKnown) return found
    const typed = { v: text, n: `+${text}`, isNew: true }
    // It is selected. Where it counts anyway, the arrow keys lead from it to the choices.
    return on.has('takesTyped') ? [typed, ...found] : [...found, typed]
  }

  private show(entries: readonly ComboEntry[], selected?: number): void {
    this.isOpen = true
    const { root } = this.field
    this.combo ??= new Combo(this.client, {
      field: this.domObj,
      backdrop: this.backdrop,
      words: this.comboClass,
      anchor: root.closest<HTMLElement>('.item') ?? root,
      onPick: (entry, event) => this.choose(entry, event),
      onDraw: (row, entry) => this.decorate(row, entry),
    })
    this.combo.show(entries, selected)
  }

  protected hide(): void {
    this.isOpen = false
    this.takesFirst = false
    this.combo?.hide()
  }

  /** Other looks of the field override this, and what follows the value. */
  protected decorate(_row: HTMLElement, _entry: ComboEntry): void {}

  protected onValue(_known: Option | undefined): void {}

  /** New choices often arrive one by one, so the list is shown once for all of them. */
  private refresh(): void {
    if (this.isRefreshing) return
    this.isRefreshing = true
    nextTurn(() => {
      this.isRefreshing = false
      this.isFinding = false
      if (!this.isOpen) {
        // The value may have arrived before the choice with its text.
        if (this.filter === undefined || this.optionOf(this.value)) this.setValue(this.value)
        return
      }
      const takesFirst = this.takesFirst
      // When the application side has found the choices, they fit the text already.
      this.open(this.asksForChoices ? '' : this.wanted)
      if (!takesFirst) return
      if (this.combo?.isShowing) this.accept()
      else this.hide()
    })
  }

  // --- Value and text ---

  /** Sets the value. False when its text isn't known: the field keeps its earlier text, unless that names another value. */
  private setValue(value: unknown): boolean {
    this.value = value ?? (this.on.has('allowNull') ? null : '')
    const before = this.known
    const known = (this.known = this.optionOf(this.value))
    this.onValue(known)
    if (known) this.showText(known.n)
    else if (this.value === '' || this.value === null) this.showText('')
    else if (this.on.has('acceptNewValues') || this.on.has('takesTyped')) this.showText(plainText(this.value))
    else {
      if (this.text === before?.n) this.showText('')
      return false
    }
    return true
  }

  private optionOf(value: unknown): Option | undefined {
    if (value === '' || value === null) return undefined
    const isMeant = ({ v }: Option): boolean => isSameValue(v, value)
    const { choices, known, beforeSearch } = this
    return choices.options.findLast(isMeant) ?? [...beforeSearch, ...(known ? [known] : [])].findLast(isMeant)
  }

  protected showText(text: string): void {
    this.text = text
    // Writing the same text again would move the caret.
    if (this.domObj.value !== text) this.domObj.value = maskedText(this, text)
    this.field.mark({ hasValue: text !== '' })
    this.checkError()
  }
}

/** Columns can have names such as "id", "code" and "value", "name", "image", "detail" and "style". */
function placesByName(columns: readonly string[]): Places {
  const names = columns.map((name) => name.toLowerCase())
  const last = (pattern: RegExp): number => names.findLastIndex((name) => pattern.test(name))
  const value = last(/^(id|code|value|v)$/)
  const name = last(/name|^n$/)
  const text = name >= 0 ? name : names.findIndex((other) => other.includes('description'))
  const n = text >= 0 ? text : Math.min(1, names.length - 1)
  const others = {
    d: names.findLastIndex((other, at) => at !== n && /description|detail|^d$/.test(other)),
    s: last(/^(style|class|s)$/),
    src: last(/image|icon|^src$/),
  }
  return {
    v: Math.max(0, value),
    n,
    ...Object.fromEntries(Object.entries(others).filter(([, at]) => at >= 0)),
  }
}
