// Lets one network send as fast as this process can take it, without others noticing. What goes beyond its pace waits until
// nobody else has anything for this process to do. All customers of a mobile carrier may share a network.

import { blockOf } from '../../common/networks'
import { Budget } from './budget'
import { FairTurns } from './fairTurns'

/** Seconds for which a network may send at once what its pace allows. */
const AT_ONCE = 0.2
/** Networks are forgotten when there are so many. */
const MOST_REMEMBERED = 10_000

export class SpareTime {
  private readonly budgets = new Map<string, Budget>()
  /** What other connections have brought is heard before each of them. */
  private readonly turns = new FairTurns(setImmediate)

  /** `pace`: what one network may send in a second before it has to wait for others. */
  constructor(private readonly pace: number) {}

  async wait(remoteAddress: string, amount: number): Promise<void> {
    const network = blockOf(remoteAddress)
    const budget = this.budgets.get(network) ?? new Budget(this.pace * AT_ONCE, this.pace)
    if (this.budgets.size > MOST_REMEMBERED) this.budgets.clear()
    this.budgets.set(network, budget)
    if (!budget.take(amount)) await this.turns.take(remoteAddress)
  }
}
