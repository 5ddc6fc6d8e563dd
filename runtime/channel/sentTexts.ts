// The answer to a save has the documents as the cloud has them now. Of long texts and pictures that are still what the phone
// has just sent, it only says so. Otherwise they would go through a bad network twice, and lie in the database once more for as
// long as the answer is kept.

import { isNull, isRecord } from '../../common/values'
import type { Command } from './syncCmd'

const LONG = 1000
/** Stands for a text: its place among the long ones that were sent. */
const SENT = '@sent'

/** What a phone says with a save when it can put them back. */
export const LEAVES_OUT_SENT = { isBrief: true }

function longTexts(sent: unknown): string[] {
  if (sent === undefined) return []
  const found = new Set<string>()
  JSON.stringify(sent, (_name, value: unknown) => {
    if (typeof value === 'string' && value.length >= LONG) found.add(value)
    return value
  })
  return [...found]
}

export function withoutSent(answer: unknown, sent: unknown): unknown {
  const places = new Map(longTexts(sent).map((text, place) => [text as unknown, place]))
  if (places.size === 0) return answer
  const shorten = (_name: string, value: unknown): unknown =>
    places.has(value) ? { [SENT]: places.get(value) } : value
  return JSON.parse(JSON.stringify(answer, shorten))
}

export function withSent(answer: unknown, { doc, coll }: Command): unknown {
  const texts = longTexts(doc ?? coll)
  if (texts.length === 0 || isNull(answer)) return answer
  const complete = (_name: string, value: unknown): unknown =>
    isRecord(value) && SENT in value ? texts[Number(value[SENT])] : value
  return JSON.parse(JSON.stringify(answer), complete)
}
