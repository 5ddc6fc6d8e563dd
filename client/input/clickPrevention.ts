// Ignores clicks for a moment, so that the end of a scroll or a swipe doesn't count as a tap.

const MARGIN = 250

export class ClickPrevention {
  /** The time until which clicks are ignored. */
  private end: number | undefined
  private readonly listeners = new Map<string, () => void>()

  /** Ignores clicks for so many ms and a little longer. Nodes that already look pressed are told. */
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
