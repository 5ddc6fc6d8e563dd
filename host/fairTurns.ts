// Lets work wait in a line for each network. The lines take turns, so that whoever asks for masses waits alone.

import { networkOf } from '../common/networks'

export class FairTurns {
  /** Whoever waits, by his network. The first one is next. */
  private readonly lines = new Map<string, (() => void)[]>()

  /** `free`: how much may run at a time. */
  constructor(private free: number) {}

  /** Resolves when it is the caller's turn, with the function that must be called at its end. */
  async take(remoteAddress: string): Promise<() => void> {
    if (this.free > 0) this.free--
    else await new Promise<void>((goOn) => this.lineOf(networkOf(remoteAddress)).push(goOn))
    let isOver = false
    return () => {
      if (!isOver) this.next()
      isOver = true
    }
  }

  private next(): void {
    const [first] = this.lines
    if (!first) {
      this.free++
      return
    }
    const [network, line] = first
    const goOn = line.shift()!
    this.lines.delete(network)
    if (line.length > 0) this.lines.set(network, line)
    goOn()
  }

  private lineOf(network: string): (() => void)[] {
    const line = this.lines.get(network) ?? []
    this.lines.set(network, line)
    return line
  }
}
