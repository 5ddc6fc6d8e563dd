// Lets heavy work begin only now and then. Whoever has to wait does so in the line of his network. The lines take turns, so
// that whoever asks for masses waits alone.

import { blockOf } from '../../common/networks'

interface Waiting {
  readonly goOn: () => void
  readonly isWanted: () => boolean
}

export class FairTurns {
  /** Whoever waits, by his network. The first one is next. */
  private readonly lines = new Map<string, Waiting[]>()
  private isPause = false

  /** `whenNext`: calls back when the next one may begin. */
  constructor(private readonly whenNext: (goOn: () => void) => unknown) {}

  /** Resolves when it is the caller's turn, or never when he has gone by then. */
  async take(remoteAddress: string, isWanted = (): boolean => true): Promise<void> {
    if (!this.isPause) this.letOthersWait()
    else await new Promise<void>((goOn) => this.lineOf(blockOf(remoteAddress)).push({ goOn, isWanted }))
  }

  private letOthersWait(): void {
    this.isPause = true
    this.whenNext(() => {
      this.isPause = false
      const next = this.next()
      if (!next) return
      this.letOthersWait()
      next.goOn()
    })
  }

  private next(): Waiting | undefined {
    for (const [network, line] of this.lines) {
      this.lines.delete(network)
      let next = line.shift()
      while (next && !next.isWanted()) next = line.shift()
      if (line.length > 0) this.lines.set(network, line)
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
