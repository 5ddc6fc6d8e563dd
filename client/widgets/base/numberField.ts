// Makes sure that the user can only type numbers into a number field. The browser gives no value for an incomplete
// number, so the text is read through the page's selection.

import type { NumberLimits } from './numberText'
import {
  cleanNumberText,
  decimalsOf,
  isIncomplete,
  keepNumber,
  wholeThousands,
  withPoint,
} from './numberText'

/** The text before and after the caret. */
interface TextAroundCaret {
  before: string
  after: string
}

/** The last correct text of each field. */
const accepted = new WeakMap<HTMLInputElement, string>()
/**
 * What was typed when the field shows less of it. After "12.34" the user may type ",50", and then "12.345" was meant.
 */
const shortened = new WeakMap<HTMLInputElement, { shown: string; typed: string }>()
/** The separator that was typed last. */
const separators = new WeakMap<HTMLInputElement, string>()
/** What was typed behind a separator in a field for whole numbers. Only thousands have three digits there. */
const behind = new WeakMap<HTMLInputElement, string>()
/** Fields in which that one came again after thousands. It parts further thousands if three digits follow. */
const grouped = new WeakSet<HTMLInputElement>()

/** False when the text needs another digit to be a number. */
export function tidyNumber(field: HTMLInputElement, isFinal: boolean): boolean {
  // With three decimals, "1234.567" looks right also where "1.234.567" was typed.
  if (field.validationMessage === '' && field.maxLength <= 0 && !grouped.has(field)) return true
  const around = document.activeElement === field ? readText(field) : undefined
  const entered = field.value || `${around?.before ?? ''}${around?.after ?? ''}`
  const typed = grouped.has(field) ? entered.replace(/\.(?=\d{3}$)/, '') : entered
  if (typed === '') return true
  const limits = limitsOf(field)
  if (isIncomplete(typed, limits)) return false
  const cleaned = cleanNumberText(typed, limits, { isFinal, accepted: accepted.get(field) })
  accepted.set(field, cleaned)
  if (cleaned === field.value) return true
  field.value = cleaned
  shortened.set(field, { shown: cleaned, typed })
  // Somebody goes on with "45.1" in another field.
  const digits = decimalsOf(limits.step) === 0 ? /[.,](\d\d?)$/.exec(typed)?.[1] : undefined
  if (digits) behind.set(field, digits)
  if (around) moveCaretBack(cleaned.length - keepNumber(around.before, decimalsOf(limits.step)).length)
  return true
}

/** The application side has set another value. What was typed before doesn't matter any more. */
export function acceptNumber(field: HTMLInputElement): void {
  if (field.type === 'number') accepted.set(field, field.value)
}

/**
 * Makes a typed comma a decimal point where the browser's language writes a point. Such browsers ignore a comma, and
 * 1,75 would become 175. Of several separators the last one counts.
 */
export function takeSeparators(field: HTMLInputElement): void {
  // Whoever goes elsewhere or selects the number begins anew.
  for (const type of ['blur', 'pointerdown']) field.addEventListener(type, () => behind.delete(field))
  field.addEventListener('keydown', ({ key, ctrlKey, metaKey }) => {
    if (ctrlKey || metaKey || /^(?:Arrow|Home|End)/.test(key)) behind.delete(field)
  })
  field.addEventListener('beforeinput', (event) => {
    const { data } = event
    if (field.type !== 'number') return
    if (event.cancelable && decimalsOf(field.step) === 0 && holdBack(field, data)) {
      event.preventDefault()
      return
    }
    if (!data || !/[.,]/.test(data)) return
    const whole = data.length === 1 ? typedThousands(field) : undefined
    if (whole !== undefined && separators.get(field) === data) grouped.add(field)
    else grouped.delete(field)
    separators.set(field, data)
    const number = withPoint(data, decimalsOf(field.step))
    if (whole === undefined && number === data) return
    event.preventDefault()
    if (whole !== undefined) {
      field.value = whole
      insertText(field, '.')
    } else if (data !== ',' || !insertText(field, data)) {
      insertText(field, number)
    }
  })
}

/** In a field for whole numbers, "45.120" becomes 45120, and "12.50" stays 12. True when the field mustn't take the text now. */
function holdBack(field: HTMLInputElement, data: string | null): boolean {
  const held = behind.get(field)
  behind.delete(field)
  if (data === '.' || data === ',') {
    behind.set(field, '')
    return true
  }
  if (held === undefined || !data || !/^\d$/.test(data)) return false
  const digits = held + data
  if (digits.length < 3) behind.set(field, digits)
  else insertText(field, digits)
  return true
}

/**
 * The whole number in the text, if the separator that was just typed shows that the earlier ones only group thousands.
 */
function typedThousands(field: HTMLInputElement): string | undefined {
  const { shown, typed = '' } = shortened.get(field) ?? {}
  const whole = wholeThousands(shown === field.value ? typed : field.value)
  return whole !== undefined && readText(field)?.after === '' ? whole : undefined
}

/** Inserts text at the caret. False when the field takes none of it. */
function insertText(field: HTMLInputElement, text: string): boolean {
  let isTaken = false
  const onTaken = (): void => {
    isTaken = true
  }
  field.addEventListener('input', onTaken)
  document.execCommand('insertText', false, text)
  field.removeEventListener('input', onTaken)
  return isTaken
}

function limitsOf({ step, min, max, maxLength }: HTMLInputElement): NumberLimits {
  return { step, min, max, maxLength }
}

function readText(field: HTMLInputElement): TextAroundCaret | undefined {
  const selection = getSelection()
  if (!selection) return undefined
  selection.modify('extend', 'backward', 'lineboundary')
  const before = selection.toString()
  if (before !== '') selection.collapseToEnd()
  selection.modify('extend', 'forward', 'lineboundary')
  const after = selection.toString()
  if (after !== '') selection.collapseToEnd()
  moveCaretBack(after.length)
  return field.isConnected ? { before, after } : undefined
}

function moveCaretBack(characters: number): void {
  const selection = getSelection()
  for (let i = 0; i < characters; i++) selection?.modify('move', 'backward', 'character')
}
