// Lets a few callers run at a time. Of those who wait, the next is the one who has asked for least and used least
// lately. Whoever asks for masses therefore waits himself, and doesn't make others wait.

/** Less use than this makes no difference, and after this time half of the use is forgotten. Both in milliseconds. */
const SMALL_USE = 100
const HALF_LIFE = 5000
/** Forgetting is made up for after so many milliseconds, because hundreds of callers are compared each time. */
const FORGET_INTERVAL = 50

interface Use {
  running: number
  spent: number
  /** When some of the use was forgotten last. */
  forgotten: number
}

export class FairPlaces {
  /** The waiting callers of each owner. */
  private readonly waiting = new Map<object, (() => void)[]>()
  private readonly uses = new WeakMap<object, Use>()

  constructor(
    private free: number,
    /**
     * Milliseconds after which a routine gives up its place and goes on without one: it waits for something else by
     * then.
     */
    private readonly longest = Infinity,
  ) {}

  async run<T>(owner: object, routine: () => Promise<T>): Promise<T> {
    if (this.free > 0) this.free--
    else await new Promise<void>((goOn) => this.line(owner).push(goOn))
    const leave = this.enter(owner)
    const timer = this.longest === Infinity ? undefined : setTimeout(leave, this.longest)
    try {
      return await routine()
    } finally {
      clearTimeout(timer)
      leave()
    }
  }

  private line(owner: object): (() => void)[] {
    const line = this.waiting.get(owner) ?? []
    this.waiting.set(owner, line)
    return line
  }

  /** Gives a function that ends the use of the place. Only its first call counts. */
  private enter(owner: object): () => void {
    const start = performance.now()
    const use = this.uses.get(owner) ?? { running: 0, spent: 0, forgotten: start }
    this.uses.set(owner, use)
    use.running++
    let isOver = false
    return () => {
      if (isOver) return
      isOver = true
      const now = performance.now()
      use.running--
      use.spent = spentBy(use, now) + now - start
      this.letNextEnter(now)
    }
  }

  private letNextEnter(now: number): void {
    let next: object | undefined
    let least = Infinity
    for (const [owner, { length }] of this.waiting) {
      const use = this.uses.get(owner)
      const share = length + (use ? use.running + Math.trunc(spentBy(use, now) / SMALL_USE) : 0)
      if (share >= least) continue
      next = owner
      least = share
      // Nobody can have a smaller share.
      if (least === 1) break
    }
    if (!next) {
      this.free++
      return
    }
    const line = this.waiting.get(next)!
    // The owner goes behind all others who have used as little.
    this.waiting.delete(next)
    if (line.length > 1) this.waiting.set(next, line.slice(1))
    line[0]!()
  }
}

function spentBy(use: Use, now: number): number {
  const time = now - use.forgotten
  if (time < FORGET_INTERVAL) return use.spent
  use.spent *= 0.5 ** (time / HALF_LIFE)
  use.forgotten = now
  return use.spent
}
