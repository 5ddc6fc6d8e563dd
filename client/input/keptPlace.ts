// A field gets another record while somebody is in it, and the app moves the focus to the one that shows his record now. He goes
// on there as if it were the same field: with his text, his selection, and the keys that he has pressed on the way.

import { isShown } from '../browser/shown'

/** Milliseconds after which nobody expects the focus any more. */
const LONGEST_WAIT = 1000
/** Keys that are no letters, and "select all". */
const COMMANDS: ReadonlyMap<string, (field: HTMLElement) => void> = new Map([
  ['Backspace', () => void document.execCommand('delete')],
  ['Delete', () => void document.execCommand('forwardDelete')],
  ['Enter', pressEnter],
  ['Tab', focusNext],
  ['All', (field) => (field as HTMLInputElement).select?.()],
])

/** Fields to which somebody is on his way. */
const expecting = new WeakSet<EventTarget>()
/** How often somebody had to leave a field. */
let moves = 0
/** The last time, until he is in a field again: where the app has brought him, or where he has gone himself meanwhile. */
let present: number | undefined

export const presentMove = (): number | undefined => present

export function expectUser(field: HTMLElement): void {
  expecting.add(field)
}

/** The field shows another record again. Gives whether somebody was on his way to it. */
export function dismissUser(field: HTMLElement): boolean {
  return expecting.delete(field)
}

/** Must be called before the field loses the focus. `typed`: the text that its user has begun. */
export function keepPlace(field: HTMLElement, typed?: string): void {
  present = ++moves
  const select = selectionIn(field as HTMLInputElement)
  const keys: string[] = []
  const wait = new AbortController()
  const { signal } = wait
  const timer = setTimeout(() => wait.abort(), LONGEST_WAIT)
  const keep = (event: KeyboardEvent): void => {
    const { ctrlKey, metaKey } = event
    const isCommand = ctrlKey || metaKey
    const key = isCommand && event.key === 'a' ? 'All' : event.key
    if (document.activeElement !== document.body || (isCommand && key !== 'All')) return
    if (key.length > 1 && !COMMANDS.has(key)) return
    event.preventDefault()
    keys.push(key)
  }
  const stop = (): void => {
    present = undefined
    clearTimeout(timer)
    wait.abort()
  }
  const goOn = ({ target }: FocusEvent): void => {
    const isExpected = expecting.delete(target!) && !signal.aborted
    stop()
    if (!isExpected) return
    const place = target as HTMLInputElement
    if (typed !== undefined) enter(place, typed)
    select(place)
    for (const key of keys) press(key)
  }
  window.addEventListener('keydown', keep, { capture: true, signal })
  window.addEventListener('focusin', goOn, { once: true })
  // Whoever taps another field means that one.
  window.addEventListener('pointerdown', stop, { capture: true, once: true })
}

/** Selects the same in another field. Of a number, browsers only tell whether anything is selected. */
function selectionIn({ selectionStart, selectionEnd }: HTMLInputElement): (field: HTMLInputElement) => void {
  if (typeof selectionStart === 'number')
    return (field) => field.setSelectionRange(selectionStart, selectionEnd)
  const isSelected = String(getSelection()) !== ''
  return (field) => isSelected && field.select?.()
}

/** The text differs from the one before, so that the browser tells when the edit ends. */
function enter(field: HTMLInputElement, text: string): void {
  field.value = text ? '' : '0'
  field.select()
  insertText(text)
}

function press(key: string): void {
  const field = document.activeElement as HTMLElement
  const command = COMMANDS.get(key)
  if (command) command(field)
  else insertText(key)
}

/** The only way that the field also takes for typing. */
function insertText(text: string): void {
  // A number field can't replace a comma itself while it takes a command.
  const isNumber = document.activeElement?.matches('[type=number]')
  document.execCommand('insertText', false, isNumber ? text.replace(',', '.') : text)
}

/** Only what the browser itself makes of the key must be done here. */
function pressEnter(field: HTMLElement): void {
  const press = { key: 'Enter', bubbles: true, cancelable: true }
  if (!['keydown', 'keypress'].every((type) => field.dispatchEvent(new KeyboardEvent(type, press)))) return
  if (field instanceof HTMLTextAreaElement) {
    insertText('\n')
    return
  }
  // It tells that the edit has ended.
  field.blur()
  field.focus()
}

function focusNext(field: HTMLElement): void {
  const fields = [...document.querySelectorAll<HTMLInputElement>('input, select, textarea, button')]
  const next = fields
    .slice(fields.indexOf(field as HTMLInputElement) + 1)
    .find((other) => other.tabIndex >= 0 && !other.disabled && isShown(other))
  next?.focus()
  next?.select?.()
}
