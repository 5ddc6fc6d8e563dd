// The index of traced sessions: a file of slots of the same size, so that an entry can be written anew in its place.

import type { TracedSession } from './items'

export const SLOT = 512

export function slotOf(entry: TracedSession): Uint8Array {
  let { sessionName = '' } = entry
  let text = asciiOf({ ...entry, sessionName })
  while (text.length > SLOT && sessionName) {
    sessionName = sessionName.slice(0, sessionName.length / 2)
    text = asciiOf({ ...entry, sessionName })
  }
  const slot = new Uint8Array(SLOT)
  slot.set(new TextEncoder().encode(text))
  return slot
}

/** JSON in ASCII. The only "}" in it is the last character: readers part the entries there. */
function asciiOf(entry: TracedSession): string {
  const fields = JSON.stringify(entry).slice(0, -1)
  return `${fields.replace(/[^ -|~]/g, escaped)}}`
}

function escaped(character: string): string {
  return `\\u${character.charCodeAt(0).toString(16).padStart(4, '0')}`
}
