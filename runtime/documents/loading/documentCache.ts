// Keeps documents of one class as JSON texts; those used last stand at the end. A full cache is trimmed on a later
// turn, so that the load that fills it doesn't wait. On the cloud other processes change documents without telling this
// one, so a copy is good only for a moment.

import { nextTurn } from '../../../common/turns'
import { RunningHooks } from '../../dataMaps/loading/runningHooks'

interface Entry {
  readonly text: string
  readonly read: number
}

export class DocumentCache {
  private readonly entries = new Map<string, Entry>()
  /** Loads that are running, for others who want the same document. */
  readonly loading = new Map<string, Promise<unknown>>()
  /** Hooks may load documents that refer to each other. Without this, two loads could wait for each other. */
  readonly hooks = new RunningHooks()
  private isTrimAsked = false

  /** `size`: number of documents to keep, 0 for all. `life`: milliseconds for which a copy is good. */
  constructor(
    private readonly size: number,
    private readonly life = Infinity,
  ) {}

  add(id: string, text: string): void {
    this.put(id, { text, read: performance.now() })
    if (this.isTrimAsked || this.size === 0 || this.entries.size < 1.1 * this.size) return
    this.isTrimAsked = true
    nextTurn(() => this.trim())
  }

  get(id: string): string | undefined {
    const entry = this.entries.get(id)
    if (!entry || !this.isGood(entry)) return undefined
    this.put(id, entry)
    return entry.text
  }

  /** The first document that fits. */
  find(fits: (text: string) => boolean): string | undefined {
    for (const [id, entry] of this.entries) if (this.isGood(entry) && fits(entry.text)) return this.get(id)
    return undefined
  }

  delete(id: string): void {
    this.entries.delete(id)
  }

  private put(id: string, entry: Entry): void {
    this.entries.delete(id)
    this.entries.set(id, entry)
  }

  private isGood({ read }: Entry): boolean {
    return performance.now() - read < this.life
  }

  private trim(): void {
    this.isTrimAsked = false
    const left = Math.ceil(0.9 * this.size)
    for (const id of this.entries.keys()) {
      if (this.entries.size <= left) return
      this.entries.delete(id)
    }
  }
}
