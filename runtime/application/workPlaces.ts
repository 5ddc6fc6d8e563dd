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

/** The same for each name by itself: callers with other names don't wait. */
export class NamedPlaces {
  private readonly used = new Map<string, { readonly places: WorkPlaces; callers: number }>()

  constructor(private readonly most = 1) {}

  async run<T>(name: string, routine: () => Promise<T>, most = this.most): Promise<T> {
    const own = this.used.get(name) ?? { places: new WorkPlaces(most), callers: 0 }
    this.used.set(name, own)
    own.callers++
    try {
      return await own.places.run(routine)
    } finally {
      if (--own.callers === 0) this.used.delete(name)
    }
  }
}
