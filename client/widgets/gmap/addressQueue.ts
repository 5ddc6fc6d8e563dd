// Finds the positions of many addresses. It asks for one after the other, because the service refuses those who ask too
// fast. Known addresses aren't asked for again.

import { geocode, statusOf } from './service'
import type { Maps } from './service'
import type { Position } from './places'

const found = new Map<string, Position>()

export class AddressQueue {
  private last: Promise<unknown> = Promise.resolve()
  /** The service may be asked again. */
  private rest: Promise<unknown> = Promise.resolve()
  private isClosed = false

  constructor(
    private readonly load: () => Promise<Maps>,
    /** Milliseconds between two questions. */
    public pause: number,
  ) {}

  /** Nothing when the service doesn't know the address, or when nobody wants it any more once its turn comes. */
  positionOf(address: string, isWanted = () => true): Promise<Position | undefined> {
    const answer = this.last.then(() => this.find(address, isWanted))
    this.last = answer.catch(() => undefined)
    return answer
  }

  close(): void {
    this.isClosed = true
  }

  private async find(address: string, isWanted: () => boolean): Promise<Position | undefined> {
    const maps = await this.load()
    for (;;) {
      const known = found.get(address)
      if (!known) await this.rest
      if (this.isClosed || !isWanted()) return undefined
      if (known) return known
      try {
        const [result] = await geocode(maps, address)
        const position = result?.geometry.location as unknown as Position | undefined
        if (position) found.set(address, position)
        return position
      } catch (error) {
        if (statusOf(error) !== 'OVER_QUERY_LIMIT') throw error
      } finally {
        this.rest = new Promise((resolve) => setTimeout(resolve, this.pause))
      }
    }
  }
}
