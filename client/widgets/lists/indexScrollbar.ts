// An index that the user slides over: he chooses what is under his finger.

import { plainText } from '../../../common/texts'
import { listWidgets } from '../../../common/widgets/lists'
import type { PropertiesOf } from '../../../common/widgetTable'
import { declareProperties, Element } from '../../widget'
import type { PropertySet, PropertyTable } from '../../widget'
import { addStyle, create } from '../kit/create'
import { takenProperties } from '../kit/takenProperties'
import { entriesOf } from './indexEntries'

/**
 * Writable, unlike the properties of the row, because `choose` puts the user's choice in the same
 * place as the value from the application side.
 */
type Settings = { -readonly [N in keyof PropertiesOf<typeof listWidgets.IndexScrollbar>]?: unknown }

const properties = declareProperties<IndexScrollbar>(
  takenProperties(listWidgets.IndexScrollbar, (bar: IndexScrollbar, name, value) => bar.take(name, value)),
)

export class IndexScrollbar extends Element {
  private readonly settings: Settings = {}
  private isSliding = false
  /** What the application side knows. */
  private told = ''

  override get properties(): PropertyTable {
    return properties
  }

  protected override get ownEvents(): readonly string[] {
    return ['onChange', 'onInput']
  }

  protected override createNode(): HTMLElement {
    const node = create('div', 'index-scrollbar')
    Object.assign(node, { role: 'listbox', ariaLabel: 'Indice', tabIndex: 0 })
    node.addEventListener('pointerdown', (event) => {
      if (!event.isPrimary) return
      this.isSliding = true
      // From here on the bar gets the moves of this pointer even when it is beside the bar, and
      // also its end.
      node.setPointerCapture(event.pointerId)
      this.slide(event)
    })
    node.addEventListener('pointermove', (event) => {
      if (this.isSliding && event.isPrimary) this.slide(event)
    })
    node.addEventListener('pointerup', (event) => this.end(event))
    node.addEventListener('pointercancel', (event) => this.end(event))
    node.addEventListener('keydown', (event) => this.onKey(event))
    return node
  }

  override updateElement(props: PropertySet): void {
    super.updateElement(props)
    // `take` only stores what it is given, so the entries are drawn here, once for the whole
    // update.
    this.draw()
  }

  take(name: string, value: unknown): void {
    Object.assign(this.settings, { [name]: value })
    // A value that comes from the application side is known there. Without this, `end` would send
    // it back as a change.
    if (name === 'value') this.told = this.value
  }

  private get value(): string {
    return plainText(this.settings.value ?? '')
  }

  private draw(): void {
    const { listStyle, valueStyle } = this.settings
    const entries = entriesOf(this.settings as Parameters<typeof entriesOf>[0]).map((text) => {
      const entry = create('span', '', text)
      entry.role = 'option'
      entry.ariaSelected = String(text === this.value)
      addStyle(entry, listStyle)
      if (text === this.value) addStyle(entry, valueStyle)
      return entry
    })
    this.domObj.replaceChildren(...entries)
  }

  private choose(value: string): void {
    if (value === this.value) return
    this.settings.value = value
    this.draw()
  }

  private slide(event: PointerEvent): void {
    // Between two entries there is no text, and the last choice stays.
    const text = this.entryAt(event)?.textContent
    if (!text || text === this.value) return
    this.choose(text)
    if (this.asked.has('onInput')) this.tell(event, 'onInput')
  }

  /** A finger that leaves the thin bar still hits its entries. */
  private entryAt({ clientX, clientY }: PointerEvent): globalThis.Element | undefined {
    const { height, left, top, width } = this.domObj.getBoundingClientRect()
    // Only the place along the longer side counts; the other is set to the middle. In a bar at the
    // left edge, 30 pixels wide and 200 high, a finger at x 205 is looked up at x 15.
    const [x, y] = width > height ? [clientX, top + height / 2] : [left + width / 2, clientY]
    return document.elementsFromPoint(x, y).find((node) => node.parentElement === this.domObj)
  }

  private end(event: PointerEvent): void {
    if (!this.isSliding) return
    this.isSliding = false
    // With `onInput`, each step has already been told, so the value no longer differs from `told`.
    // The second condition still lets `onChange` follow at the end.
    if (this.value !== this.told || this.asked.has('onInput')) this.tell(event, 'onChange')
  }

  private onKey(event: KeyboardEvent): void {
    const step = ['ArrowDown', 'ArrowRight'].includes(event.key)
      ? 1
      : ['ArrowUp', 'ArrowLeft'].includes(event.key)
        ? -1
        : 0
    if (step === 0) return
    event.preventDefault()
    const texts = [...this.domObj.children].map(({ textContent }) => textContent ?? '')
    // Without a chosen entry the index is -1, and either direction leads to the first entry. At
    // the ends the choice stays. An empty bar gives `undefined`.
    const next = texts[Math.min(texts.length - 1, Math.max(0, texts.indexOf(this.value) + step))]
    if (next === undefined || next === this.value) return
    this.choose(next)
    this.tell(event, 'onInput', 'onChange')
  }

  /**
   * The new value goes before the events, in the same message. `told` is set here, so that `end`
   * can see whether anything has changed since.
   */
  private tell(event: Event, ...names: string[]): void {
    const content = this.saveEvent(event)
    this.told = this.value
    this.client.mainFrame.sendEvents([
      this.changeEvent('value', this.value),
      ...names.flatMap((name) => this.eventIfAsked(name, content)),
    ])
  }
}
