// A list of suggestions below a field, or above it where there is more room. The field keeps the focus, so that a
// phone's keyboard stays open.

import { abs } from '../../widget'
import type { Client } from '../../widget'
import { addStyle, create } from './create'
import { setIcon } from './icons'
import type { Option } from './optionList'
import { makePressable } from './press'

export interface ComboEntry extends Option {
  /** The entry is the field's present value. */
  readonly isChosen?: boolean
  /** The entry is what the user has typed. No choice has that text. */
  readonly isNew?: boolean
}

export interface ComboOptions {
  readonly field: HTMLInputElement
  /** The node that has the list. The list is as wide as this node and begins at its edge. */
  readonly anchor: HTMLElement
  readonly words: string
  /** What is dimmed: nothing, the list's side of the field, or both sides. */
  readonly backdrop: 'none' | 'combo' | 'all'
  readonly onPick: (entry: ComboEntry, event: MouseEvent) => void
  /** Changes the look of a row. */
  readonly onDraw?: (row: HTMLElement, entry: ComboEntry) => void
}

const ICON = /^ion:/
const SELECTED = 'autocomplete-select-item'
const GAP = 1

export class Combo {
  private readonly list = create('ion-list')
  private readonly node: HTMLElement
  private readonly otherSide: HTMLElement | undefined
  private entries: readonly ComboEntry[] = []
  private selected = -1
  private isAbove = false
  /** A phone's keyboard may open after the list. Then the phone scrolls the field into sight. */
  private readonly follow = (): void => this.place()
  private readonly room = new ResizeObserver(this.follow)

  constructor(
    private readonly client: Client,
    private readonly options: ComboOptions,
  ) {
    const { field, words, backdrop } = options
    this.node = create('div', `ion-autocomplete-cmp ${words}`.trim(), this.list)
    if (backdrop !== 'none') this.node.prepend(create('ion-backdrop'))
    if (backdrop === 'all') this.otherSide = create('div', 'ion-autocomplete-cmp', create('ion-backdrop'))
    this.list.id = `${field.id}-list`
    this.list.role = 'listbox'
    this.list.addEventListener('mousedown', (event) => event.preventDefault())
    field.setAttribute('role', 'combobox')
    field.setAttribute('aria-autocomplete', 'list')
    field.setAttribute('aria-controls', this.list.id)
    this.tell()
  }

  /** True when the list offers something. */
  get isShowing(): boolean {
    return this.node.isConnected && this.entries.length > 0
  }

  /** The entry that Enter takes: the selected one, or else the first. */
  get current(): ComboEntry | undefined {
    return this.entries[Math.max(0, this.selected)]
  }

  /** Shows the entries, the best ones next to the field. Without entries only the backdrop is shown. */
  show(entries: readonly ComboEntry[], selected = -1): void {
    this.entries = entries
    this.list.replaceChildren(...entries.map((entry, at) => this.draw(entry, at)))
    const { box } = this
    for (const node of [this.node, this.otherSide]) if (node) box.append(node)
    this.room.observe(box)
    this.client.root.addEventListener('scroll', this.follow, true)
    this.place()
    this.select(selected)
  }

  hide(): void {
    this.room.disconnect()
    this.client.root.removeEventListener('scroll', this.follow, true)
    this.node.remove()
    this.otherSide?.remove()
    this.tell()
  }

  /** Moves the selection by one entry, as the arrow keys do. */
  move(direction: 'up' | 'down'): void {
    const by = (direction === 'down') === this.isAbove ? -1 : 1
    const last = this.entries.length - 1
    const start = this.selected < 0 && by < 0 ? last + 1 : this.selected
    this.select(Math.max(0, Math.min(last, start + by)))
  }

  private select(at: number): void {
    this.selected = at
    const nodes = [...this.list.children]
    for (const node of nodes) node.classList.toggle(SELECTED, node === nodes[at])
    nodes[at]?.scrollIntoView({ block: 'nearest' })
    this.tell()
  }

  /** Tells people who don't see the list which entry is selected. */
  private tell(): void {
    const { field } = this.options
    field.setAttribute('aria-expanded', String(this.isShowing))
    const current = this.isShowing ? this.list.children[this.selected]?.id : undefined
    if (current) field.setAttribute('aria-activedescendant', current)
    else field.removeAttribute('aria-activedescendant')
  }

  private draw(entry: ComboEntry, at: number): HTMLElement {
    const { n, d, s, isChosen = false } = entry
    const label = create('ion-label', '', n)
    if (d) label.append(create('p', '', d))
    const node = create(
      'button',
      'item',
      ...this.pictureOf(entry),
      create('div', 'item-inner', create('div', 'input-wrapper', label)),
    )
    addStyle(node, s)
    node.id = `${this.list.id}-${at}`
    node.role = 'option'
    node.tabIndex = -1
    // The arrow of list items would promise another page.
    node.toggleAttribute('detail-none', true)
    node.ariaSelected = String(isChosen)
    makePressable(node, (event) => this.options.onPick(entry, event))
    this.options.onDraw?.(node, entry)
    return node
  }

  private pictureOf({ src }: ComboEntry): HTMLElement[] {
    if (!src) return []
    const isIcon = ICON.test(src)
    const picture = create(isIcon ? 'ion-icon' : 'ion-avatar')
    if (isIcon) setIcon(this.client, picture, src.replace(ICON, ''))
    else picture.append(Object.assign(create('img'), { src: abs(this.client, src), alt: '' }))
    picture.toggleAttribute('item-left', true)
    return [picture]
  }

  /** Contains the list. */
  private get box(): HTMLElement {
    return this.options.anchor.closest<HTMLElement>('ion-page, ion-modal') ?? this.client.root
  }

  /**
   * The list takes all the room on its side of the field. A phone's keyboard may cover the lower part of the page, which
   * in the launcher only the page's padding tells.
   */
  private place(): void {
    const { box } = this
    const field = this.options.anchor.getBoundingClientRect()
    const around = box.getBoundingClientRect()
    const { offsetTop = 0, height = innerHeight } = visualViewport ?? {}
    const end = Math.min(around.bottom - parseFloat(getComputedStyle(box).paddingBottom), offsetTop + height)
    const above = { top: 0, height: Math.max(0, field.top - around.top - GAP) }
    const top = field.bottom - around.top + GAP
    const below = { top, height: Math.max(0, end - around.top - top) }
    const wanted = this.list.scrollHeight
    this.isAbove = wanted > below.height && above.height > below.height
    this.node.classList.toggle('is-above', this.isAbove)
    setSides(this.node, this.isAbove ? above : below)
    if (this.otherSide) setSides(this.otherSide, this.isAbove ? below : above)
    Object.assign(this.list.style, { left: `${field.left - around.left}px`, width: `${field.width}px` })
  }
}

function setSides(node: HTMLElement, { top, height }: { top: number; height: number }): void {
  Object.assign(node.style, { top: `${top}px`, height: `${height}px` })
}
