// Lets a few callers run at a time, in the order in which they have come.

export class WorkPlaces {
  private readonly waiting: (() => void)[] = []

  constructor(private free: number) {}

  async run<T>(routine: () => Promise<T>): Promise<T> {
    if (this.free > 0) this.free--
    else await new Promise<void>((resolve) => this.waiting.push(resolve))
    try {
      return await routine()
    } finally {
      // The place goes directly to the next caller.
      const next = this.waiting.shift()
      if (next) next()
      else this.free++
    }
  }
}
