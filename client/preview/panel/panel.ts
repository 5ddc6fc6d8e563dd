// The panel beside the app. It says what a click on the app does now, and holds the tools, one below the other.

import type { Client } from '../../client'
import { getURLParam } from '../address'
import type { Preview } from '../preview'
import { showBuildFailures } from './buildFailure'
import { makeButton } from './button'

export interface Tool {
  title: string
  /** Builds what the tool shows in its place. Called once. */
  open(place: HTMLElement, preview: Preview): void
}

/** What a click on the app does. */
export interface Mode {
  /** Stands on its button. */
  name: string
  /** What people do now, in one sentence. */
  hint: string
  /** Called when the mode is chosen, and each time that the app has been loaded again meanwhile. */
  start?(client: Client): void
  /** Called when another mode is chosen. */
  end?(client: Client): void
}

export class Panel {
  private readonly node = document.getElementById('panel')!
  private readonly buttons = document.createElement('div')
  private readonly hint = document.createElement('p')
  private readonly modes = new Map<Mode, HTMLButtonElement>()
  private current: Mode | undefined

  constructor(private readonly preview: Preview) {
    this.buttons.className = 'modes'
    this.hint.className = 'hint'
    this.node.append(this.buttons, this.hint)
    showBuildFailures(this.node)
    preview.frame.whenStarted((client) => this.current?.start?.(client))
  }

  add(tool: Tool): void {
    const [section, title, place] = ['section', 'h2', 'div'].map((tag) => document.createElement(tag))
    title!.textContent = tool.title
    section!.append(title!, place!)
    this.node.append(section!)
    tool.open(place!, this.preview)
  }

  /** The first one holds from the start, or that which the page's address names. */
  addMode(mode: Mode): void {
    const button = makeButton(mode.name, () => this.choose(mode))
    this.buttons.append(button)
    this.modes.set(mode, button)
    if (!this.current || mode.name === getURLParam('panel')) this.choose(mode)
  }

  chooseNamed(name: string): void {
    const mode = [...this.modes.keys()].find((known) => known.name === name)
    if (mode) this.choose(mode)
  }

  choose(mode: Mode): void {
    if (mode === this.current) return
    const { client } = this.preview.frame
    if (client) this.current?.end?.(client)
    this.current = mode
    this.hint.textContent = mode.hint
    for (const [other, button] of this.modes) button.setAttribute('aria-pressed', String(other === mode))
    if (client?.mainFrame.appStarted) mode.start?.(client)
  }
}
