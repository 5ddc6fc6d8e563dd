// Documents of one class as JSON texts, those used last at the end. A full cache is trimmed on a later turn, so that the
// load that fills it doesn't wait.

import { nextTurn } from '../../common/turns'
import { RunningHooks } from '../data/runningHooks'

export class DocumentCache {
  private readonly texts = new Map<string, string>()
  /** Loads on their way, for those who want the same document. */
  readonly loading = new Map<string, Promise<unknown>>()
  /** Documents that refer to each other can ask for each other in their hooks. */
  readonly hooks = new RunningHooks()
  private isTrimAsked = false

  /** `size`: number of documents to keep, 0 for all. */
  constructor(private readonly size: number) {}

  add(id: string, text: string): void {
    this.texts.delete(id)
    this.texts.set(id, text)
    if (this.isTrimAsked || this.size === 0 || this.texts.size < 1.1 * this.size) return
    this.isTrimAsked = true
    nextTurn(() => this.trim())
  }

  get(id: string): string | undefined {
    const text = this.texts.get(id)
    if (text !== undefined) this.add(id, text)
    return text
  }

  /** The first document that fits. */
  find(fits: (text: string) => boolean): string | undefined {
    for (const [id, text] of this.texts) if (fits(text)) return this.get(id)
    return undefined
  }

  delete(id: string): void {
    this.texts.delete(id)
  }

  private trim(): void {
    this.isTrimAsked = false
    const left = Math.ceil(0.9 * this.size)
    for (const id of this.texts.keys()) {
      if (this.texts.size <= left) return
      this.texts.delete(id)
    }
  }
}
