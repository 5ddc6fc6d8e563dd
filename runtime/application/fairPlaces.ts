// Lets a few callers run at a time. Of those who wait, the next is the one who has asked for least and used least
// lately. Whoever asks for masses therefore waits himself, and doesn't make others wait. No place stays empty while
// somebody waits: all customers of a phone company may share an address.

/** Less use than this makes no difference, and after this time half of the use is forgotten. Both in milliseconds. */
const SMALL_USE = 100
const HALF_LIFE = 5000
/** Forgetting is made up for after so many milliseconds, because hundreds of callers are compared each time. */
const FORGET_INTERVAL = 50

class Use {
  readonly waiting: ((leave: Leave) => void)[] = []
  running = 0
  /** What he waits for without giving up his places. */
  kept = 0
  private spent = 0
  /** When some of the use was forgotten last. */
  private forgotten = performance.now()

  spentBy(now: number): number {
    const time = now - this.forgotten
    if (time >= FORGET_INTERVAL) {
      this.spent *= 0.5 ** (time / HALF_LIFE)
      this.forgotten = now
    }
    return this.spent
  }

  end(start: number, now: number): void {
    this.running--
    this.spent = this.spentBy(now) + now - start
  }
}

/** Ends the use of a place. Only the first call counts. */
type Leave = () => void

export class FairPlaces {
  /** Those who have somebody waiting. */
  private readonly lines = new Set<Use>()
  private readonly owners = new WeakMap<object, Use>()

  constructor(
    private free: number,
    /**
     * Milliseconds after which a routine gives up its place and goes on without one: it waits for something else by
     * then, unless its owner is `keeping` it.
     */
    private readonly longest = Infinity,
  ) {}

  /** `owner`: who wants it. */
  async run<T>(owner: object, routine: () => Promise<T>): Promise<T> {
    const use = this.useOf(owner)
    const leave = await this.enter(use)
    const timer = this.longest === Infinity ? undefined : setInterval(giveUp, this.longest, use)
    function giveUp({ kept }: Use): void {
      if (kept > 0) return
      clearInterval(timer)
      leave()
    }
    try {
      return await routine()
    } finally {
      clearInterval(timer)
      leave()
    }
  }

  /** For work that the places are there to limit: while it runs, its owner gives up none of his. */
  async keeping<T>(owner: object, work: () => Promise<T>): Promise<T> {
    const use = this.useOf(owner)
    use.kept++
    try {
      return await work()
    } finally {
      use.kept--
    }
  }

  private useOf(owner: object): Use {
    const use = this.owners.get(owner) ?? new Use()
    this.owners.set(owner, use)
    return use
  }

  private enter(use: Use): Leave | Promise<Leave> {
    if (this.free > 0) return this.take(use)
    return new Promise((goOn) => {
      use.waiting.push(goOn)
      this.lines.add(use)
    })
  }

  private take(use: Use): Leave {
    this.free--
    use.running++
    const start = performance.now()
    let isOver = false
    return () => {
      if (isOver) return
      isOver = true
      const now = performance.now()
      use.end(start, now)
      this.free++
      this.letNextEnter(now)
    }
  }

  private letNextEnter(now: number): void {
    let next: Use | undefined
    let least = Infinity
    for (const use of this.lines) {
      const share = use.waiting.length + use.running + Math.trunc(use.spentBy(now) / SMALL_USE)
      if (share >= least) continue
      next = use
      least = share
      // Nobody can have a smaller share.
      if (least === 1) break
    }
    if (!next) return
    const goOn = next.waiting.shift()!
    // The owner goes behind all others who have used as little.
    this.lines.delete(next)
    if (next.waiting.length > 0) this.lines.add(next)
    goOn(this.take(next))
  }
}
