// Lets a few callers run at a time. Of those who wait, the next is the one who has asked for least and used least
// lately. Whoever asks for masses therefore waits himself, and doesn't make others wait. Nor does he when he comes as
// many: a network that uses much gets a single place while the process is busy.

/** Less use than this makes no difference, and after this time half of the use is forgotten. Both in milliseconds. */
const SMALL_USE = 100
const HALF_LIFE = 5000
/** Forgetting is made up for after so many milliseconds, because hundreds of callers are compared each time. */
const FORGET_INTERVAL = 50
/** What a network has used that always has a routine running. */
const MUCH_USE = 7000
/** Networks are forgotten when there are so many. */
const MOST_REMEMBERED = 10_000

class Use {
  running = 0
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

interface Line {
  readonly network: Use
  readonly callers: ((leave: Leave) => void)[]
}

export class FairPlaces {
  /** Those who wait, by their owner. */
  private readonly lines = new Map<object, Line>()
  private readonly owners = new WeakMap<object, Use>()
  private readonly networks = new Map<string, Use>()

  constructor(
    private free: number,
    /**
     * Milliseconds after which a routine gives up its place and goes on without one: it waits for something else by
     * then.
     */
    private readonly longest = Infinity,
    /** Whether all that runs makes the others slower. A process that waits for its database has time for more. */
    private readonly isBusy = (): boolean => false,
  ) {}

  /** `owner`: who wants it. Many owners may share a network. */
  async run<T>(owner: object, network: string, routine: () => Promise<T>): Promise<T> {
    const leave = await this.enter(owner, this.useOf(network))
    const timer = this.longest === Infinity ? undefined : setTimeout(leave, this.longest)
    try {
      return await routine()
    } finally {
      clearTimeout(timer)
      leave()
    }
  }

  private enter(owner: object, network: Use): Leave | Promise<Leave> {
    if (this.free > 0 && this.hasRoom(network, performance.now())) return this.take(owner, network)
    return new Promise((goOn) => {
      const line = this.lines.get(owner) ?? { network, callers: [] }
      line.callers.push(goOn)
      this.lines.set(owner, line)
    })
  }

  private take(owner: object, network: Use): Leave {
    const uses = [this.owners.get(owner) ?? new Use(), network]
    this.owners.set(owner, uses[0]!)
    this.free--
    for (const use of uses) use.running++
    const start = performance.now()
    let isOver = false
    return () => {
      if (isOver) return
      isOver = true
      const now = performance.now()
      for (const use of uses) use.end(start, now)
      this.free++
      while (this.free > 0 && this.letNextEnter(now));
    }
  }

  /** False when nobody waits who may. */
  private letNextEnter(now: number): boolean {
    let next: object | undefined
    let least = Infinity
    for (const [owner, { network, callers }] of this.lines) {
      if (!this.hasRoom(network, now)) continue
      const use = this.owners.get(owner)
      const share = callers.length + (use ? use.running + Math.trunc(use.spentBy(now) / SMALL_USE) : 0)
      if (share >= least) continue
      next = owner
      least = share
      // Nobody can have a smaller share.
      if (least === 1) break
    }
    if (!next) return false
    const line = this.lines.get(next)!
    const goOn = line.callers.shift()!
    // The owner goes behind all others who have used as little.
    this.lines.delete(next)
    if (line.callers.length > 0) this.lines.set(next, line)
    goOn(this.take(next, line.network))
    return true
  }

  private hasRoom(network: Use, now: number): boolean {
    return network.running === 0 || network.spentBy(now) < MUCH_USE || !this.isBusy()
  }

  private useOf(network: string): Use {
    const use = this.networks.get(network) ?? new Use()
    if (this.networks.size > MOST_REMEMBERED) this.networks.clear()
    this.networks.set(network, use)
    return use
  }
}
