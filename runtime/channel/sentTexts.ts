// The answer to a save has the documents as the cloud has them now. Of long texts and pictures that are still what the phone
// has just sent, it only says so. Otherwise they would go through a bad network twice, and lie in the database once more for as
// long as the answer is kept.

import { isNull, isRecord } from '../../common/values'

const LONG = 1000
/** Stands for a text: its place among the long ones that were sent. */
const SENT = '@sent'

/** What a phone says with a save when it can put them back. */
export const LEAVES_OUT_SENT = { isBrief: true }

export class SentTexts {
  private readonly texts: readonly string[]

  /** Must be made before the save, whose hooks may change what was sent. */
  constructor(sent: unknown) {
    const found = new Set<string>()
    JSON.stringify([sent], (name, value: unknown) => {
      // The phone may leave out what they were before.
      if (name.startsWith('@o.')) return undefined
      if (typeof value === 'string' && value.length >= LONG) found.add(value)
      return value
    })
    this.texts = [...found]
  }

  leaveOut(answer: unknown): unknown {
    const places = new Map(this.texts.map((text, place) => [text as unknown, place]))
    return this.replace(answer, (value) => (places.has(value) ? { [SENT]: places.get(value) } : value))
  }

  putBack(answer: unknown): unknown {
    return this.replace(answer, (value) =>
      isRecord(value) && SENT in value ? this.texts[Number(value[SENT])] : value,
    )
  }

  private replace(answer: unknown, change: (value: unknown) => unknown): unknown {
    if (this.texts.length === 0 || isNull(answer)) return answer
    return JSON.parse(JSON.stringify(answer, (_name, value: unknown) => change(value)))
  }
}
