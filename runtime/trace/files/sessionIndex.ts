// The index of traced sessions: a file of slots of the same size, so that an entry can be written anew in its place.

import { isRecord } from '../../../common/values'
import type { TracedSession } from '../items'

export const SLOT = 512

/** The entry's bytes. Texts that people have made are shortened until they fit. */
export function slotOf(entry: TracedSession): Uint8Array {
  let { sessionName = '', problem = '' } = entry
  let text = asciiOf(entry)
  while (text.length > SLOT && (problem || sessionName)) {
    if (problem) problem = problem.slice(0, problem.length * 0.8)
    else sessionName = sessionName.slice(0, sessionName.length / 2)
    text = asciiOf({ ...entry, sessionName, problem })
  }
  const slot = new Uint8Array(SLOT)
  slot.set(new TextEncoder().encode(text))
  return slot
}

/** Entries that a failure has left half written are skipped. */
export function entriesOf(index: string): TracedSession[] {
  const entries: TracedSession[] = []
  for (let start = 0; start < index.length; start += SLOT) {
    const end = index.indexOf('}', start) + 1
    const entry = end > start + SLOT ? undefined : parse(index.slice(start, end))
    if (entry) entries.push(entry)
  }
  return entries
}

function parse(text: string): TracedSession | undefined {
  try {
    const entry: unknown = JSON.parse(text)
    if (!isRecord(entry) || typeof entry.sessionID !== 'string') return undefined
    for (const name of ['start', 'updated', 'end'])
      if (typeof entry[name] === 'string') entry[name] = new Date(entry[name])
    return entry as unknown as TracedSession
  } catch {
    return undefined
  }
}

/** The same JSON in ASCII, in which each character is a byte. */
export function inAscii(json: string): string {
  return json.replace(/[^ -~]/g, escaped)
}

/** The only "}" in it is the last character: other readers part the entries there. */
function asciiOf(entry: TracedSession): string {
  return `${inAscii(JSON.stringify(entry)).slice(0, -1).replaceAll('}', escaped)}}`
}

function escaped(character: string): string {
  return `\\u${character.charCodeAt(0).toString(16).padStart(4, '0')}`
}
