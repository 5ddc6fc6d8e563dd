// Keeps the current row of a list in sight. Keys move from row to row and from field to field.

import { isShown } from '../../browser/shown'
import { setCursorPos } from '../../input/caret'
import { Element } from '../../element/element'
import type { TreeNode } from '../../element/element'
import { findElementFromDomObj } from '../../element/nodes'
import type { Container } from './container'
import { findScroller } from './scrolling'

/** Milliseconds until the row is looked for again, when it hasn't arrived yet. */
const RETRY_DELAY = 100
const MOST_RETRIES = 20
const FIELDS = 'input, textarea, select'
const CONTROLS = `${FIELDS}, button, a[href], [tabindex]`

const COMMANDS: ReadonlyMap<string, string> = new Map([
  ['ArrowUp', 'up'],
  ['ArrowDown', 'down'],
  ['PageUp', 'pageup'],
  ['PageDown', 'pagedown'],
])
const CONTROL_COMMANDS: ReadonlyMap<string, string> = new Map([
  ['Home', 'first'],
  ['End', 'last'],
])

export class CurrentRow {
  /** The name of the elements that are rows. Without it, the first name that two elements have. */
  rowName: string | undefined
  private position: number | null = null
  private timer: ReturnType<typeof setTimeout> | undefined
  /** Waits for a row that is there, but hidden. */
  private appearance: ResizeObserver | undefined
  /** When the user last moved by key, in ms of the page's clock. Who holds a key moves again before the list has followed. */
  private movedByKey = -Infinity

  constructor(private readonly list: Container) {}

  follow(position: number | null): void {
    const old = this.position ?? 0
    // A list that is filled makes its first row the current one. Below other lists, that row may be out of sight. A list in the
    // row of another one is told twice.
    const isFilled = old === 0 && position === 0
    this.position = position
    this.stop()
    this.timer = setTimeout(() => this.show(old, MOST_RETRIES, isFilled), 0)
  }

  stop(): void {
    clearTimeout(this.timer)
    this.appearance?.disconnect()
  }

  /** Tells the application side where the user wants to go. It answers with the new position. */
  listenToKeys(): void {
    this.list.domObj.addEventListener('keydown', (event) => this.onKey(event), true)
    // Whoever presses a field wants to write there, also when its row becomes the current one.
    this.list.domObj.addEventListener('pointerdown', () => (this.movedByKey = -Infinity), true)
  }

  private show(old: number, retries: number, isFilled: boolean): void {
    const { position } = this
    const { window } = this.list
    window?.show(position ?? 0)
    const row = position === null ? undefined : window ? window.rowAt(position) : this.rows()[position]
    if (row && !isShown(row)) {
      this.appearance = new ResizeObserver(() => {
        this.stop()
        this.show(old, retries, isFilled)
      })
      this.appearance.observe(row)
    } else if (row) {
      if (!window) scrollIntoSight(this.list, row, isFilled)
      if (this.takesFocus) enter(row, this.position! - old === -1)
    } else if (retries > 0) {
      this.timer = setTimeout(() => this.show(old, retries - 1, isFilled), RETRY_DELAY)
    }
  }

  private onKey(event: KeyboardEvent): void {
    const { target, key, shiftKey } = event
    if (!(target instanceof HTMLElement)) return
    const element = findElementFromDomObj(this.list.client, target)
    if (element instanceof Element && element.handleKeyDown(event)) return
    const rows = this.rows()
    const current = rows.findIndex((row) => row.contains(target))
    const isAside = key === 'Tab' || key === 'ArrowLeft' || key === 'ArrowRight'
    const isBack = key === 'ArrowLeft' || (key === 'Tab' && shiftKey)
    const row = rows[current]
    if (isAside && row) {
      // The arrows only go to fields, and Tab to all that can be pressed.
      const fields = fieldsOf(row, key === 'Tab' ? CONTROLS : FIELDS)
      const next = fields[fields.indexOf(target) + (isBack ? -1 : 1)]
      // After the last row the focus leaves the list.
      if (!next && !rows[current + (isBack ? -1 : 1)]) return
      event.preventDefault()
      if (next) focusField(next, isBack)
      else this.navigate(isBack ? 'prev' : 'next', rows)
      return
    }
    const command =
      COMMANDS.get(key) ?? (event.ctrlKey || event.metaKey ? CONTROL_COMMANDS.get(key) : undefined)
    if (!command) return
    event.preventDefault()
    this.navigate(command, rows)
  }

  private navigate(cmd: string, rows: readonly HTMLElement[]): void {
    this.movedByKey = performance.now()
    const grid = this.list.window?.grid ?? this.gridOf(rows)
    this.list.sendEvent('onNavigate', { cmd, ...grid, type: 'navigate' })
  }

  /** How many rows stand beside each other, and how many below each other on a screen. */
  private gridOf(rows: readonly HTMLElement[]): { columns: number; rows: number } {
    const [first] = rows
    const columns = rows.findIndex((row) => row.offsetTop !== first?.offsetTop)
    const height = findScroller(this.list.domObj, this.list.client.root).clientHeight
    return {
      columns: columns < 0 ? Math.max(rows.length, 1) : columns,
      rows: Math.max(Math.floor(height / (first?.offsetHeight || height)), 1),
    }
  }

  /** The focus follows the keys, unless the user has left the list. */
  private get takesFocus(): boolean {
    const isRecent = performance.now() - this.movedByKey < RETRY_DELAY * MOST_RETRIES
    return isRecent && this.list.domObj.contains(document.activeElement)
  }

  private rows(): HTMLElement[] {
    if (this.list.window) return this.list.window.rows.flatMap((row) => row.rootNodes())
    const children = this.list.elements ?? []
    const names = children.map(nameOf)
    const rowName = this.rowName ?? names.find((name, i) => name !== undefined && name === names[i + 1])
    return children.filter((_child, i) => names[i] === rowName).flatMap((child) => child.rootNodes())
  }
}

function nameOf(child: TreeNode): string | undefined {
  return 'name' in child ? child.name : undefined
}

/**
 * Scrolls as little as needed: the row ends up at the upper or the lower edge. `isFilled`: nobody is drawn to the list from what
 * stands above or below it.
 */
function scrollIntoSight(list: Container, row: HTMLElement, isFilled: boolean): void {
  const scroller = findScroller(list.domObj, list.client.root)
  const edge = scroller.getBoundingClientRect().top + scroller.clientTop
  const { top, height } = row.getBoundingClientRect()
  const from = top - edge
  const beyond = from + height - scroller.clientHeight
  const isAbove = list.domObj.getBoundingClientRect().bottom <= edge
  if (beyond > 0 && !isFilled) list.scrolling.to(scroller, scroller.scrollTop + beyond)
  else if (from < 0 && !(isFilled && isAbove)) list.scrolling.to(scroller, scroller.scrollTop + from)
}

function fieldsOf(row: HTMLElement, kinds = FIELDS): HTMLElement[] {
  return [...row.querySelectorAll<HTMLElement>(kinds)].filter(
    (field) => !field.matches(':disabled') && field.tabIndex >= 0 && field.offsetParent !== null,
  )
}

/** Coming back from the next row, the user enters the last field. */
function enter(row: HTMLElement, isBack: boolean): void {
  const field = fieldsOf(row).at(isBack ? -1 : 0)
  if (field) focusField(field, isBack)
  else if (row.tabIndex >= 0) row.focus()
}

function focusField(field: HTMLElement, isBack: boolean): void {
  field.focus()
  if (!(field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement)) return
  // Another number replaces the one that is there.
  if (field.inputMode === 'decimal') field.select()
  else setCursorPos(field, isBack ? field.value.length : 0)
}
