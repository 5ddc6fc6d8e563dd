// A field gets another record while somebody is in it, and the app moves the focus to the one that shows his record now. He goes
// on there as if it were the same field: with his text, his selection, and the keys that he has pressed on the way.

import { isShown } from '../browser/shown'

/** Milliseconds after which nobody expects the focus any more. */
const LONGEST_WAIT = 1000
/** Keys that are no letters. */
const COMMANDS: ReadonlyMap<string, (field: HTMLElement) => void> = new Map([
  ['Backspace', () => void document.execCommand('delete')],
  ['Enter', () => insertText('\n')],
  ['Tab', focusNext],
])

/** Fields to which somebody is on his way. */
const expecting = new WeakSet<EventTarget>()
/** The field that was taken last, until its user goes to one himself: that may be the same again, for another record. */
let left: Element | undefined

/** Whether he has gone to another field himself, before the app could move him. */
export function isElsewhere(): boolean {
  const { activeElement } = document
  return activeElement !== document.body && activeElement !== left
}

export function expectUser(field: HTMLElement): void {
  expecting.add(field)
}

/** The field shows another record again. Gives whether somebody was on his way to it. */
export function dismissUser(field: HTMLElement): boolean {
  return expecting.delete(field)
}

/** Must be called before the field loses the focus. `typed`: the text that its user has begun. */
export function keepPlace(field: HTMLElement, typed?: string): void {
  left = field
  for (const type of ['focusin', 'pointerdown'])
    window.addEventListener(type, () => (left = undefined), { capture: true, once: true })
  const select = selectionIn(field as HTMLInputElement)
  const keys: string[] = []
  const wait = new AbortController()
  const { signal } = wait
  const stop = (): void => wait.abort()
  const timer = setTimeout(stop, LONGEST_WAIT)
  const keep = (event: KeyboardEvent): void => {
    const { key, ctrlKey, metaKey } = event
    if (document.activeElement !== document.body || ctrlKey || metaKey) return
    if (key.length > 1 && !COMMANDS.has(key)) return
    event.preventDefault()
    keys.push(key)
  }
  const goOn = ({ target }: FocusEvent): void => {
    clearTimeout(timer)
    stop()
    if (!target || !expecting.delete(target)) return
    const place = target as HTMLInputElement
    if (typed !== undefined) enter(place, typed)
    select(place)
    for (const key of keys) press(key)
  }
  window.addEventListener('keydown', keep, { capture: true, signal })
  window.addEventListener('focusin', goOn, { signal })
  // Whoever taps another field means that one.
  window.addEventListener('pointerdown', stop, { capture: true, signal })
}

/** Selects the same in another field. Of a number, browsers only tell whether anything is selected. */
function selectionIn({ selectionStart, selectionEnd }: HTMLInputElement): (field: HTMLInputElement) => void {
  if (typeof selectionStart === 'number')
    return (field) => field.setSelectionRange(selectionStart, selectionEnd)
  const isSelected = String(getSelection()) !== ''
  return (field) => isSelected && field.select()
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

function focusNext(field: HTMLElement): void {
  const fields = [...document.querySelectorAll<HTMLInputElement>('input, select, textarea, button')]
  const next = fields
    .slice(fields.indexOf(field as HTMLInputElement) + 1)
    .find((other) => other.tabIndex >= 0 && !other.disabled && isShown(other))
  next?.focus()
  next?.select?.()
}
