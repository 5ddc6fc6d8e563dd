// Statements that hold together: all of them are stored or none. A transaction is one, and a part of it that can be
// undone alone is another one inside.

import { throwUncaught } from '../../common/turns'
import type { DriverConnection } from './driver'
import { TurnQueue } from './turnQueue'

/** Hears whether what the unit wrote is stored. Whoever ends the unit waits for it. */
export type EndListener = (isStored: boolean) => unknown

export class Unit {
  protected readonly turns = new TurnQueue()
  protected state: 'open' | 'kept' | 'undone' = 'open'
  /** The first failed statement. It undoes the unit, even if somebody swallowed the error. */
  protected failure: Error | undefined
  private listeners: EndListener[] = []

  constructor(
    protected readonly connection: DriverConnection,
    readonly outer?: Unit,
  ) {}

  get isOpen(): boolean {
    return this.state === 'open'
  }

  get isKept(): boolean {
    return this.state === 'kept'
  }

  onEnd(listener: EndListener): void {
    this.listeners.push(listener)
  }

  /** Runs a statement once those before it have ended. */
  use<T>(routine: (connection: DriverConnection) => Promise<T>): Promise<T> {
    return this.turns.run(async () => {
      this.mustBeOpen()
      try {
        return await routine(this.connection)
      } catch (thrown) {
        this.failure ??= thrown instanceof Error ? thrown : new Error(String(thrown))
        throw thrown
      }
    })
  }

  /** Runs a part that is undone alone when it fails. The other statements of this unit wait until it has ended. */
  async runPart<T>(routine: (part: Unit) => Promise<T>): Promise<T> {
    const part = new Unit(this.connection, this)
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
    // What came last is undone first.
    if (!this.isKept) listeners.reverse()
    for (const listener of listeners) {
      try {
        await listener(this.isKept)
      } catch (error) {
        // The unit has ended as it has; the listener's trouble is not the caller's.
        throwUncaught(error)
      }
    }
  }

  private async runInSavepoint<T>(part: Unit, routine: (part: Unit) => Promise<T>): Promise<T> {
    this.mustBeOpen()
    await this.connection.query('savepoint part', [], false)
    try {
      const result = await routine(part)
      await part.close()
      await this.connection.query('release savepoint part', [], false)
      // What the part wrote is stored or undone with this unit now.
      this.listeners.push(...part.listeners.splice(0))
      return result
    } catch (error) {
      part.state = 'undone'
      await this.connection.query('rollback to savepoint part', [], false)
      // It outlives its own rollback, and would catch the one of a part around it.
      await this.connection.query('release savepoint part', [], false)
      throw error
    }
  }

  /** Lets the last statements end; fails when one of them had failed. */
  private async close(): Promise<void> {
    await this.turns.run(async () => {
      if (this.failure) throw this.failure
      this.state = 'kept'
    })
  }
}
