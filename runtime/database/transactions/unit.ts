// Statements of which all are stored or none: a transaction, or a part of one that can be undone alone.

import { throwUncaught } from '../../../common/turns'
import type { Savepoints } from '../sql/dialect'
import type { DriverConnection } from '../driver'
import { TurnQueue } from './turnQueue'

/** Is told whether the unit was stored. Whoever ends the unit waits for the listener. */
export type EndListener = (isStored: boolean) => unknown

export class Unit {
  protected readonly turns = new TurnQueue()
  protected state: 'open' | 'kept' | 'undone' = 'open'
  /** The error of the first statement that failed. It undoes the unit even when the caller has ignored it. */
  protected failure: Error | undefined
  private listeners: EndListener[] = []

  constructor(
    protected readonly connection: DriverConnection,
    private readonly savepoints: Savepoints,
    readonly outer?: Unit,
  ) {}

  get isOpen(): boolean {
    return this.state === 'open'
  }

  get isKept(): boolean {
    return this.state === 'kept'
  }

  private get depth(): number {
    return this.outer ? this.outer.depth + 1 : 0
  }

  onEnd(listener: EndListener): void {
    this.listeners.push(listener)
  }

  /** Runs a statement. The connection does one after another, in their order. */
  use<T>(routine: (connection: DriverConnection) => Promise<T>): Promise<T> {
    return this.turns.run(async () => {
      this.mustBeOpen()
      try {
        return await routine(this.connection)
      } catch (thrown) {
        this.failure ??= thrown instanceof Error ? thrown : new Error(String(thrown))
        throw thrown
      }
    }, true)
  }

  /** Runs a part that is undone alone when it fails. Other statements of this unit wait until the part has ended. */
  async runPart<T>(routine: (part: Unit) => Promise<T>): Promise<T> {
    const part = new Unit(this.connection, this.savepoints, this)
    try {
      return await this.turns.run(() => this.runInSavepoint(part, routine))
    } catch (error) {
      await part.tellEnd()
      throw error
    }
  }

  mustBeOpen(): void {
    if (this.state !== 'open') throw new Error('The transaction that this belongs to has ended')
  }

  protected async tellEnd(): Promise<void> {
    const listeners = this.listeners.splice(0)
    // After a rollback the last change is taken back first.
    if (!this.isKept) listeners.reverse()
    for (const listener of listeners) {
      try {
        await listener(this.isKept)
      } catch (error) {
        // The outcome is certain by now. A listener's failure doesn't concern the caller.
        throwUncaught(error)
      }
    }
  }

  private async runInSavepoint<T>(part: Unit, routine: (part: Unit) => Promise<T>): Promise<T> {
    this.mustBeOpen()
    const { set, release, rollBack } = this.savepoints
    // Some databases forget a savepoint when another one gets its name.
    const name = `part${part.depth}`
    const run = (statement = ''): unknown => statement && this.connection.query(statement, [], false)
    await run(set(name))
    try {
      const result = await routine(part)
      await part.close()
      await run(release?.(name))
      // From now on this unit decides whether the part is stored.
      this.listeners.push(...part.listeners.splice(0))
      return result
    } catch (error) {
      part.state = 'undone'
      await run(rollBack(name))
      // A savepoint still exists after a rollback to it. It must go before the next one gets its name.
      await run(release?.(name))
      throw error
    }
  }

  /** Waits for the last statements. Fails when one of them has failed. */
  private async close(): Promise<void> {
    await this.turns.run(async () => {
      if (this.failure) throw this.failure
      this.state = 'kept'
    })
  }
}
