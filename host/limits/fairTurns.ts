// Lets heavy work begin only now and then. Whoever has to wait does so in the line of his network. The lines take turns, so
// that whoever asks for masses waits alone.

import { networkOf } from '../../common/networks'

interface Waiting {
  readonly goOn: () => void
  readonly isWanted: () => boolean
}

export class FairTurns {
  /** Whoever waits, by his network. The first one is next. */
  private readonly lines = new Map<string, Waiting[]>()
  private isPause = false

  /** `pause`: milliseconds from one beginning to the next. */
  constructor(private readonly pause: number) {}

  /** Resolves when it is the caller's turn, or never when he has gone by then. */
  async take(remoteAddress: string, isWanted: () => boolean): Promise<void> {
    if (!this.isPause) this.letOthersWait()
    else await new Promise<void>((goOn) => this.lineOf(networkOf(remoteAddress)).push({ goOn, isWanted }))
  }

  private letOthersWait(): void {
    this.isPause = true
    setTimeout(() => {
      this.isPause = false
      const next = this.next()
      if (!next) return
      this.letOthersWait()
      next.goOn()
    }, this.pause)
  }

  private next(): Waiting | undefined {
    for (const [network, line] of this.lines) {
      this.lines.delete(network)
      const wanted = line.filter(({ isWanted }) => isWanted())
      const next = wanted.shift()
      if (wanted.length > 0) this.lines.set(network, wanted)
      if (next) return next
    }
    return undefined
  }

  private lineOf(network: string): Waiting[] {
    const line = this.lines.get(network) ?? []
    this.lines.set(network, line)
    return line
  }
}
