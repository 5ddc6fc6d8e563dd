// Counts what the people of each network have open here, so that one of them can't fill the memory.

import type { ServerResponse } from 'node:http'
import { networkOf } from '../../common/networks'

/** Milliseconds that somebody waits for room. */
const PATIENCE = 10_000

export class Crowd {
  private readonly counts = new Map<string, number>()
  /** Those who wait for room, by their network. */
  private readonly lines = new Map<string, Set<() => void>>()

  constructor(
    private readonly mostOfNetwork: number,
    private readonly patience = PATIENCE,
  ) {}

  hasRoom(remoteAddress: string): boolean {
    return (this.counts.get(networkOf(remoteAddress)) ?? 0) < this.mostOfNetwork
  }

  /**
   * Counts somebody until he has his answer, as soon as there is room. False when there was none for too long, or when he has
   * left. `amount`: for how many he counts.
   */
  async admit(remoteAddress: string, response: ServerResponse, amount = 1): Promise<boolean> {
    if (!this.hasRoom(remoteAddress)) await this.turn(networkOf(remoteAddress))
    // Whoever has left already would be counted for ever.
    const isWelcome = !response.destroyed && this.hasRoom(remoteAddress)
    if (isWelcome) {
      this.count(remoteAddress, amount)
      response.once('close', () => this.count(remoteAddress, -amount))
    }
    this.letNextTry(remoteAddress)
    return isWelcome
  }

  add(remoteAddress: string): void {
    this.count(remoteAddress, 1)
  }

  remove(remoteAddress: string): void {
    this.count(remoteAddress, -1)
  }

  private count(remoteAddress: string, change: number): void {
    const network = networkOf(remoteAddress)
    const count = (this.counts.get(network) ?? 0) + change
    if (count > 0) this.counts.set(network, count)
    else this.counts.delete(network)
    if (change < 0) this.letNextTry(remoteAddress)
  }

  private turn(network: string): Promise<void> {
    const line = this.lines.get(network) ?? new Set()
    this.lines.set(network, line)
    return new Promise((resolve) => {
      const goOn = (): void => {
        clearTimeout(timer)
        line.delete(goOn)
        if (line.size === 0) this.lines.delete(network)
        resolve()
      }
      const timer = setTimeout(goOn, this.patience)
      line.add(goOn)
    })
  }

  private letNextTry(remoteAddress: string): void {
    if (!this.hasRoom(remoteAddress)) return
    const [next] = this.lines.get(networkOf(remoteAddress)) ?? []
    next?.()
  }
}
