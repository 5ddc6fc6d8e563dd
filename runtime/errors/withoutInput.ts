// Takes what people have typed out of texts for the log and the trace. Passwords, addresses and notes have no place there.

import { isGuid } from '../../common/ids'
import { isRecord } from '../../common/values'

const HIDDEN = '…'
/**
 * What stands before and after the quoted text in errors of the language itself. Patterns would take minutes for the longest
 * texts that phones may send.
 */
const QUOTING = [
  ['"', ' is not valid JSON'],
  ['JSON Parse error: ', ''],
  ['Cannot convert ', ' to a BigInt'],
  ['Invalid regular expression: ', ': '],
  ["' on string ", ''],
  ["Cannot use 'in' operator to search for ", ''],
  ['Invalid time zone specified: ', ''],
  ['Unknown encoding: ', ''],
] as const
/** Shorter texts are no secret, and stand in many words. */
const SHORTEST = 4
const MOST_TEXTS = 1000
/** Characters that are compared in some 40 ms at worst. Only a phone that is out to hold up others needs more. */
const MOST_COMPARED = 100_000_000
/** Only what a phone has sent makes a text longer. */
const LONGEST = 20_000
/** In what phones send, these hold names. */
const NAMES: ReadonlySet<string> = new Set(['id', 'met', 'class', '@s.type'])

export function withoutQuotes(text: string): string {
  return QUOTING.reduce((shown, [before, after]) => {
    const found = shown.indexOf(before)
    const start = found + before.length
    const end = after ? shown.lastIndexOf(after) : shown.length
    return found < 0 || end < start ? shown : shown.slice(0, start) + HIDDEN + shown.slice(end)
  }, text)
}

/** Leaves out each text that stands somewhere in the input. */
export function withoutInput(text: string, input: unknown): string {
  const shown = withoutQuotes(text)
  const searched = shown.toLowerCase()
  const typed = [...textsIn(input)].filter(({ length }) => length >= SHORTEST && length <= searched.length)
  const compared = typed.reduce((sum, { length }) => sum + length * (searched.length - length + 1), 0)
  if (compared > MOST_COMPARED) return HIDDEN
  const found = typed.filter((one) => searched.includes(one.toLowerCase()))
  const rest = found.sort((a, b) => b.length - a.length).reduce(hide, shown)
  return rest.length > LONGEST ? HIDDEN : rest
}

/** A pattern couldn't hold the longest texts that phones may send. */
function hide(text: string, typed: string): string {
  const [lower, searched] = [text.toLowerCase(), typed.toLowerCase()]
  // A few letters are longer as small ones, and all places after them differ.
  const shown = lower.length === text.length ? text : lower
  const rest: string[] = []
  let end = 0
  for (let at = lower.indexOf(searched); at >= 0; at = lower.indexOf(searched, end)) {
    rest.push(shown.slice(end, at))
    end = at + searched.length
  }
  return [...rest, shown.slice(end)].join(HIDDEN)
}

function textsIn(input: unknown): Set<string> {
  const found = new Set<string>()
  // Also meets what is added meanwhile, each object once: they may refer to each other in circles.
  const all = new Set([input])
  for (const value of all) {
    if (found.size === MOST_TEXTS) break
    // Keys lead to the record that an error is about.
    if (typeof value === 'string') {
      if (!isGuid(value)) found.add(value.trim())
    } else if (Array.isArray(value)) for (const entry of value) all.add(entry)
    else if (isRecord(value))
      for (const [name, entry] of Object.entries(value)) if (!NAMES.has(name)) all.add(entry)
  }
  return found
}
