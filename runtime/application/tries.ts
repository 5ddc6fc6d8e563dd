// Counts failed tries, so that nobody can guess passwords. Each name is counted together with the network address, so
// that a stranger can't lock out the person whose name he uses.

const WINDOW = 15 * 60_000
/** Tries for one name from one address. */
const MOST_FOR_NAME = 10
/** Tries for all names from one address. A whole office may share it. */
const MOST_FROM_ADDRESS = 200
/** So many addresses and names are remembered. The oldest are forgotten first. */
const MOST_REMEMBERED = 100_000

interface Count {
  failed: number
  readonly until: number
}

export class Tries {
  private readonly counts = new Map<string, Count>()

  constructor(private readonly now: () => number = Date.now) {}

  mayTry(name: string, address: string): boolean {
    return this.failed(keyOf(name, address)) < MOST_FOR_NAME && this.failed(address) < MOST_FROM_ADDRESS
  }

  noteFailure(name: string, address: string): void {
    for (const key of [keyOf(name, address), address]) {
      const known = this.counts.get(key)
      if (known && known.until > this.now()) known.failed += 1
      else {
        this.counts.delete(key)
        this.counts.set(key, { failed: 1, until: this.now() + WINDOW })
      }
    }
    for (const key of this.counts.keys()) {
      if (this.counts.size <= MOST_REMEMBERED) break
      this.counts.delete(key)
    }
  }

  noteSuccess(name: string, address: string): void {
    this.takeBack(name, address)
    this.counts.delete(keyOf(name, address))
  }

  /** Takes back a try that was counted as failed, but hadn't failed. */
  takeBack(name: string, address: string): void {
    for (const key of [keyOf(name, address), address]) {
      const known = this.counts.get(key)
      if (known && known.failed > 0) known.failed -= 1
    }
  }

  private failed(key: string): number {
    const count = this.counts.get(key)
    return count && count.until > this.now() ? count.failed : 0
  }
}

function keyOf(name: string, address: string): string {
  return JSON.stringify([name.slice(0, 200), address])
}
