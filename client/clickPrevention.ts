// Keeps the end of a scroll or a swipe from counting as a tap as well.

const MARGIN = 250

export class ClickPrevention {
  /** When the last prevention ended, or will end. */
  private end: number | undefined
  private readonly listeners = new Map<string, () => void>()

  /** Drops clicks for this time in ms and a little longer, and tells those who already look pressed. */
  prevent(duration = 0): void {
    this.end = Date.now() + duration
    for (const listener of this.listeners.values()) listener()
  }

  isPrevented(margin = MARGIN): boolean {
    return this.end !== undefined && Date.now() - this.end < margin
  }

  register(id: string, listener: () => void): void {
    this.listeners.set(id, listener)
  }

  unregister(id: string): void {
    this.listeners.delete(id)
  }
}
