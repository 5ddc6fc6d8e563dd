// Counts what the people of each network have open here, so that one of them can't fill the memory.

import type { ServerResponse } from 'node:http'
import { networkOf } from '../../common/networks'

export class Crowd {
  private readonly counts = new Map<string, number>()

  constructor(private readonly mostOfNetwork: number) {}

  hasRoom(remoteAddress: string): boolean {
    return (this.counts.get(networkOf(remoteAddress)) ?? 0) < this.mostOfNetwork
  }

  /** Counts somebody until he has his answer. False when there is no room for him. `amount`: for how many he counts. */
  admit(remoteAddress: string, response: ServerResponse, amount = 1): boolean {
    // Whoever has left already would be counted for ever.
    if (response.destroyed || !this.hasRoom(remoteAddress)) return false
    this.count(remoteAddress, amount)
    response.once('close', () => this.count(remoteAddress, -amount))
    return true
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
  }
}
