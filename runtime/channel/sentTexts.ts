// The answer to a save has the documents as the cloud has them now. Of long texts and pictures that are still what the phone
// has just sent, it only says so. Otherwise they would go through a bad network twice, and lie in the database once more for as
// long as the answer is kept. The same holds for changes that a phone with copies asks for, which may be its own.

import { isNull, isRecord } from '../../common/values'
import { computeHash } from '../fs/crypt'

const LONG = 1000
/** Stands for a text: its place among the long ones that were sent. A record that has such a field itself is its entries there. */
const SENT = '@sent'

/** What a phone says with a save when it can put them back. */
export const LEAVES_OUT_SENT = { isBrief: true }

export class SentTexts {
  private readonly texts: readonly string[]

  /** Must be made before the save, whose hooks may change what was sent. */
  constructor(sent: unknown) {
    this.texts = longTexts(sent)
  }

  /** By these the cloud finds them in other answers. */
  hashes(): Promise<string[]> {
    return Promise.all(this.texts.map((text) => computeHash(text)))
  }

  leaveOut(answer: unknown): unknown {
    if (this.isNeedless(answer)) return answer
    return marked(answer, new Map(this.texts.map((text, place) => [text, place])))
  }

  putBack(answer: unknown): unknown {
    if (this.isNeedless(answer)) return answer
    return replaced(answer, (value) => {
      const sent = isRecord(value) ? value[SENT] : undefined
      if (Array.isArray(sent)) return Object.fromEntries(sent as [string, unknown][])
      return typeof sent === 'number' ? this.texts[sent] : value
    })
  }

  private isNeedless(answer: unknown): boolean {
    return this.texts.length === 0 || isNull(answer)
  }
}

/** Leaves out the texts of which the phone has named the hashes. */
export async function leaveOutNamed(answer: unknown, hashes: unknown): Promise<unknown> {
  if (!Array.isArray(hashes) || hashes.length === 0) return answer
  const places = new Map(hashes.map((hash: unknown, place) => [hash, place]))
  const known = new Map<unknown, number>()
  for (const text of longTexts(answer)) {
    const place = places.get(await computeHash(text))
    if (place !== undefined) known.set(text, place)
  }
  return marked(answer, known)
}

function longTexts(json: unknown): string[] {
  const found = new Set<string>()
  JSON.stringify([json], (name, value: unknown) => {
    // The phone may leave out what they were before.
    if (name.startsWith('@o.')) return undefined
    if (typeof value === 'string' && value.length >= LONG) found.add(value)
    return value
  })
  return [...found]
}

function marked(answer: unknown, places: ReadonlyMap<unknown, number>): unknown {
  return replaced(answer, (value) => {
    if (isRecord(value) && SENT in value) return { [SENT]: Object.entries(value) }
    return places.has(value) ? { [SENT]: places.get(value) } : value
  })
}

function replaced(answer: unknown, change: (value: unknown) => unknown): unknown {
  return JSON.parse(JSON.stringify(answer, (_name, value: unknown) => change(value)))
}
