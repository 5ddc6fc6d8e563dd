// Number keys that replace the phone's own keyboard.

import type { Client } from '../../widget'
import { create } from '../kit/create'
import { haptic } from '../kit/haptic'
import { showKeyboard } from '../kit/keyboard'
import { ownWords } from '../kit/ownWords'
import { Panel } from '../kit/panel'
import { platformOf } from '../kit/platform'
import { keepFocus, makePressable } from '../kit/press'

interface Key {
  readonly shown: string
  /** The key's name for people who don't see it. */
  readonly name?: string
  /** Changes the text of the field. The key without this function ends the edit. `isCode`: a 0 at its beginning counts. */
  readonly press?: (text: string, isCode: boolean) => string
}

const type = (shown: string): Key => ({
  shown,
  press: (text, isCode) => (text === '0' && !isCode ? shown : text + shown),
})
const KEYS: readonly Key[] = [
  ...['1', '2', '3'].map(type),
  { shown: 'C', name: 'Cancella', press: (text) => text.slice(0, -1) },
  ...['4', '5', '6'].map(type),
  { shown: '+', name: 'Uno in più', press: (text) => addToWhole(text, 1) },
  ...['7', '8', '9'].map(type),
  { shown: '-', name: 'Uno in meno', press: (text) => addToWhole(text, -1) },
  {
    shown: '-',
    name: 'Cambia segno',
    press: (text) => (text.startsWith('-') ? text.slice(1) : `-${text}`),
  },
  type('0'),
  { shown: '.', name: 'Punto', press: (text) => (/[.,]/.test(text) ? text : `${text || '0'}.`) },
  { shown: '=', name: 'Fine' },
]
const [ERASE, DONE] = [KEYS.find(({ shown }) => shown === 'C')!, KEYS.at(-1)!]
const CODES = ['password', 'tel']
/** Milliseconds. Holding the key for so long empties the field. */
const HOLD = 1000

export interface KeypadOptions {
  /** The node beside which the panel opens. */
  readonly anchor: HTMLElement
  readonly label: string
  /** The node that has the field's limits. */
  readonly limits: HTMLInputElement
  readonly onEnd: () => void
}

/** Opens the keypad. It types into the field as a keyboard would. Gives a function that closes it. */
export function openKeypad(client: Client, field: HTMLInputElement, options: KeypadOptions): () => void {
  const { anchor, label, limits, onEnd } = options
  const write = (text: string): void => {
    field.value = limits.maxLength > 0 ? text.slice(0, limits.maxLength) : text
    field.dispatchEvent(new InputEvent('input', { bubbles: true }))
  }
  const press = ({ press: change }: Key): void => {
    if (change) write(change(field.value, CODES.includes(field.type)))
    else close()
  }
  const close = (): void => {
    haptic(client, { type: 'gestureSelection', style: 'end' })
    showKeyboard(client, 0)
    panel.close()
    field.value = tidy(field.value, limits)
    field.dispatchEvent(new Event('change', { bubbles: true }))
    onEnd()
  }

  const body = create('div', 'num-keyboard-body', ...KEYS.map((key) => createKey(client, key, press)))
  body.tabIndex = -1
  holdToErase(body.children[KEYS.indexOf(ERASE)] as HTMLElement, () => write(''))
  body.addEventListener('keydown', (event) => {
    const key = keyFor(event.key)
    if (!key || (event.key === 'Enter' && event.target !== body)) return
    event.preventDefault()
    press(key)
  })
  haptic(client, { type: 'gestureSelection', style: 'start' })
  const panel = new Panel(client, {
    field: anchor,
    content: body,
    words: 'numpad',
    label,
    dims: false,
    dismiss: close,
  })
  if (panel.isSheet) {
    showKeyboard(client, body.offsetHeight)
    anchor.scrollIntoView({ block: 'nearest' })
  }
  body.focus({ preventScroll: true })
  return close
}

function createKey(client: Client, key: Key, press: (key: Key) => void): HTMLElement {
  const style = platformOf(client) === 'ios' ? 'outline' : 'clear'
  const words = `num-keyboard-button disable-hover button button-${style}-default button-${style}`
  const node = create('button', words, create('span', 'button-inner', key.shown))
  if (key.name) node.ariaLabel = ownWords(key.name)
  // The field keeps the focus after a tap on a key, so that Enter still ends the edit.
  keepFocus(node)
  makePressable(node, () => press(key))
  return node
}

function keyFor(name: string): Key | undefined {
  if (name === 'Enter') return DONE
  if (name === 'Backspace') return ERASE
  return KEYS.find(({ shown }) => shown === (name === ',' ? '.' : name))
}

function holdToErase(key: HTMLElement, erase: () => void): void {
  let timer: ReturnType<typeof setTimeout> | undefined
  key.addEventListener('pointerdown', () => (timer = setTimeout(erase, HOLD)))
  for (const end of ['pointerup', 'pointerleave', 'pointercancel'])
    key.addEventListener(end, () => clearTimeout(timer))
}

/** Adds to the whole number. The decimals stay. */
function addToWhole(text: string, by: number): string {
  const [whole = '', decimals] = text.split(/[.,]/)
  if (text === '' || Number.isNaN(Number(whole))) return '0'
  return `${Number(whole) + by}${decimals ? `.${decimals}` : ''}`
}

/** A complete number within the field's bounds. Other texts stay: "+39 055 1234" is a telephone number, too. */
function tidy(value: string, { min, max }: HTMLInputElement): string {
  const number = Number(value)
  if (value === '' || Number.isNaN(number)) return value
  if (max !== '' && number > Number(max)) return max
  if (min !== '' && number < Number(min)) return min
  return value.endsWith('.') ? value.slice(0, -1) : value
}
