// Lets a few callers run at a time, in the order in which they have come.

export class WorkPlaces {
  private readonly waiting: (() => void)[] = []

  constructor(private free: number) {}

  /** Whether another caller would have to wait. */
  get isFull(): boolean {
    return this.free === 0
  }

  async run<T>(routine: () => Promise<T>): Promise<T> {
    const turn = this.enter()
    if (turn) await turn
    try {
      return await routine()
    } finally {
      this.leave()
    }
  }

  /** For work that ends elsewhere, with `leave`. Gives nothing when it may begin at once. */
  enter(): Promise<void> | undefined {
    if (this.free === 0) return new Promise((resolve) => this.waiting.push(resolve))
    this.free--
    return undefined
  }

  leave(): void {
    // The place goes directly to the next caller.
    const next = this.waiting.shift()
    if (next) next()
    else this.free++
  }
}

/** The same for each name by itself: callers with other names don't wait. */
export class NamedPlaces {
  private readonly used = new Map<string, { readonly places: WorkPlaces; callers: number }>()

  constructor(private readonly most = 1) {}

  async run<T>(name: string, routine: () => Promise<T>): Promise<T> {
    const { turn, leave } = this.enter(name)
    if (turn) await turn
    try {
      return await routine()
    } finally {
      leave()
    }
  }

  /** For work that ends elsewhere, with `leave`. There is a `turn` only where others come first. */
  enter(name: string, most = this.most): { turn: Promise<void> | undefined; leave: () => void } {
    const own = this.used.get(name) ?? { places: new WorkPlaces(most), callers: 0 }
    this.used.set(name, own)
    own.callers++
    const leave = (): void => {
      own.places.leave()
      if (--own.callers === 0) this.used.delete(name)
    }
    return { turn: own.places.enter(), leave }
  }
}
