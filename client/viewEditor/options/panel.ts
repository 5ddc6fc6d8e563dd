// A panel over the running screen, in which people set the options of a widget: a tab for each kind, a row for each option.

import { plainText } from '../../../common/texts'
import { create } from '../../widgets/kit/create'
import { openColourPopup } from './colourPopup'
import type { Draft } from './draft'

/** What an option can be: true or false, a text, a number, one of several words, or a list of numbers. */
export interface WidgetOption {
  readonly name: string
  /** What holds while nobody has said anything else. */
  readonly usual: unknown
  readonly choices?: readonly string[]
}

export interface Section {
  readonly title: string
  readonly options: readonly WidgetOption[]
}

export interface Tab {
  readonly id: string
  readonly label: string
  /** Stands on the tab behind its label. */
  readonly control?: HTMLElement
  readonly draft: () => Draft
  readonly sections: () => readonly Section[]
}

export interface PanelParts {
  /** Of the library whose options these are. */
  readonly component: string
  readonly help: string
  readonly tabs: () => readonly Tab[]
  readonly confirm: () => void
  readonly cancel?: () => void
}

const TIME = /^\d\d:\d\d(:\d\d)?$/
/** A number alone means pixels. */
const SIZE = /^(auto|\d+%)$/

export class OptionPanel {
  private readonly tabBar = create('div')
  private readonly rows = create('div')
  private readonly node = create('div')
  private readonly page: Document
  private shown = ''

  /** `root`: the node of the app, which people can't reach meanwhile. */
  constructor(
    private readonly root: HTMLElement,
    private readonly parts: PanelParts,
  ) {
    const { node, tabBar, rows } = this
    this.page = root.ownerDocument
    const help = create('button', '', 'i')
    help.ariaLabel = 'Documentation'
    help.addEventListener('click', () => window.open(parts.help, `${parts.component} help`))
    const name = `${parts.component} Settings`
    const title = create('div', '', name, help)
    const confirm = create('button', '', 'Set')
    const cancel = create('button', '', 'Cancel')
    const buttons = create('div', '', confirm, cancel)
    const panel = create('div', '', title, tabBar, rows, buttons)
    node.append(panel)
    setIds({
      'widget-editor-overlay': node,
      'widget-editor': panel,
      'widget-editor-title': title,
      'widget-editor-help': help,
      'widget-editor-tabbar': tabBar,
      'widget-options-container': rows,
      'widget-editor-buttons': buttons,
      'confirm-button': confirm,
      'cancel-button': cancel,
    })
    panel.role = 'dialog'
    panel.ariaModal = 'true'
    panel.ariaLabel = name
    panel.tabIndex = -1
    tabBar.role = 'tablist'
    confirm.addEventListener('click', () => {
      this.close()
      parts.confirm()
    })
    const leave = (): void => this.leave()
    cancel.addEventListener('click', leave)
    node.addEventListener('click', ({ target }) => target === node && leave())
    node.addEventListener('keydown', (event) => event.key === 'Escape' && leave())
  }

  open(first?: string): void {
    this.page.documentElement.style.overflow = 'hidden'
    this.page.body.append(this.node)
    this.root.inert = true
    this.showTabs(first)
    this.node.querySelector<HTMLElement>('#widget-editor')!.focus()
  }

  /** The tabs may have changed. What has the focus keeps it, since keys anywhere else belong to the environment. */
  showTabs(chosen = this.shown): void {
    const { id: focused = '' } = this.page.activeElement ?? {}
    const tabs = this.parts.tabs()
    const current = tabs.find(({ id }) => id === chosen) ?? tabs[0]!
    this.shown = current.id
    this.tabBar.replaceChildren(
      ...tabs.map((tab) => {
        const button = create('button', 'widget-editor-tab', tab.label)
        button.id = tab.id
        button.role = 'tab'
        button.ariaSelected = String(tab === current)
        button.addEventListener('click', () => this.showTabs(tab.id))
        return tab.control ? create('div', 'widget-editor-tab-with-control', button, tab.control) : button
      }),
    )
    this.rows.replaceChildren(...current.sections().flatMap((section) => this.drawSection(section, current)))
    if (focused) this.node.querySelector<HTMLElement>(`#${CSS.escape(focused)}`)?.focus()
  }

  get isOpen(): boolean {
    return this.node.isConnected
  }

  /** What has been edited is forgotten. */
  leave(): void {
    if (!this.isOpen) return
    this.close()
    this.parts.cancel?.()
  }

  /** Comes first, so that people get the app back whatever fails. */
  private close(): void {
    this.node.remove()
    this.root.inert = false
    this.page.documentElement.style.overflow = ''
  }

  private drawSection({ title, options }: Section, tab: Tab): HTMLElement[] {
    if (options.length === 0) return []
    const draft = tab.draft()
    const rows = options.map((option) => {
      const label = create('label', 'widget-property-label', option.name)
      label.htmlFor = option.name
      return create('div', 'widget-property-container', label, ...this.drawValue(option, draft))
    })
    return title ? [create('div', 'widget-section-groupHeader', title), ...rows] : rows
  }

  private drawValue({ name, usual, choices }: WidgetOption, draft: Draft): HTMLElement[] {
    const value = draft.get(name, usual)
    if (choices) {
      const select = makeChoice(choices, String(value))
      select.id = name
      select.addEventListener('change', () => {
        draft.set(name, select.value)
        this.showTabs()
      })
      return [select]
    }
    const input = create('input', 'widget-input-field')
    input.id = name
    if (typeof value === 'boolean') {
      input.type = 'checkbox'
      input.checked = value
      input.addEventListener('change', () => draft.set(name, input.checked))
      return [input]
    }
    if (typeof (value ?? usual) === 'number') input.type = 'number'
    else input.type = name.endsWith('Date') ? 'date' : 'text'
    input.step = 'any'
    if (TIME.test(String(usual))) input.pattern = TIME.source
    input.value = Array.isArray(value) ? value.join(', ') : plainText(value ?? '')
    input.addEventListener('input', () => draft.set(name, readValue(input, usual)))
    return /colou?r/i.test(name) ? [this.drawSwatch(input), input] : [input]
  }

  private drawSwatch(input: HTMLInputElement): HTMLElement {
    const swatch = create('button', 'widget-color-label')
    swatch.ariaLabel = `Choose ${input.id}`
    const show = (): void => void (swatch.style.background = input.value)
    input.addEventListener('input', show)
    swatch.addEventListener('click', () => openColourPopup(this.node, swatch, input))
    show()
    return swatch
  }
}

export function makeChoice(choices: readonly string[], chosen: string): HTMLSelectElement {
  const select = create('select', 'widget-input-field')
  select.append(...[...new Set([...choices, chosen])].map((choice) => create('option', '', choice)))
  select.value = chosen
  return select
}

/** Libraries fail with a text where they expect a number or a time. Who writes one, or nothing, takes the value away. */
function readValue({ value, validity, pattern }: HTMLInputElement, usual: unknown): unknown {
  if (Array.isArray(usual)) return (value.match(/-?[\d.]+/g) ?? []).map(Number)
  const isNumber = value.trim() !== '' && !Number.isNaN(Number(value))
  if (typeof usual === 'number') return isNumber ? Number(value) : undefined
  const isSize = SIZE.test(String(usual))
  if (!validity.valid || (value.trim() === '' && (usual === '' || isSize || pattern))) return undefined
  return isNumber && isSize ? Number(value) : value
}

function setIds(nodes: Readonly<Record<string, HTMLElement>>): void {
  for (const [id, node] of Object.entries(nodes)) node.id = id
}
