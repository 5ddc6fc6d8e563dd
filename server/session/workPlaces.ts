// Lets a few at a time go on, first come first served.

export class WorkPlaces {
  private readonly waiting: (() => void)[] = []

  constructor(private free: number) {}

  async run<T>(routine: () => Promise<T>): Promise<T> {
    if (this.free > 0) this.free--
    else await new Promise<void>((resolve) => this.waiting.push(resolve))
    try {
      return await routine()
    } finally {
      // Whoever is next takes over the place.
      const next = this.waiting.shift()
      if (next) next()
      else this.free++
    }
  }
}
