// An open transaction.

import type { Savepoints } from '../sql/dialect'
import type { DriverConnection, Row } from '../driver'
import type { Attempts } from './attempts'
import type { UnitScope } from './scope'
import { Unit } from './unit'

export interface TransactionOwner {
  readonly scope: UnitScope
  readonly savepoints: Savepoints
  /** Reports a failure and gives the error for the caller. */
  report(thrown: unknown, step: string): Error
  /** The transaction has ended, so the next one may begin. */
  ended(): void
  /** Called when everything is stored and all listeners have been told. */
  stored(transaction: Transaction): Promise<void>
}

export class Transaction extends Unit {
  /** Those of the work that gives way to others. Without them the transaction waits for its locks. */
  attempts: Attempts | undefined

  constructor(
    connection: DriverConnection,
    private readonly owner: TransactionOwner,
  ) {
    super(connection, owner.savepoints)
  }

  /** Makes whatever the routine runs part of the transaction. */
  run<T>(routine: () => Promise<T>): Promise<T> {
    return this.owner.scope.run(this, routine)
  }

  /** Fails when nothing was stored. That is also so when the caller has ignored the error of a statement. */
  commit(): Promise<void> {
    return this.store((connection) => connection.commit())
  }

  /** The same after a last statement, for databases that can do both at once. Gives what the statement returns. */
  commitUnderLock(lock: string, statement: string): Promise<readonly Row[] | undefined> {
    return this.store((connection) => connection.commitUnderLock!(lock, statement))
  }

  get canCommitUnderLock(): boolean {
    return this.connection.commitUnderLock !== undefined
  }

  private async store<T>(commit: (connection: DriverConnection) => Promise<T>): Promise<T> {
    let answer: T
    try {
      answer = await this.turns.run(async () => {
        this.mustBeOpen()
        if (this.failure)
          throw new Error(`Nothing was stored after a failed statement: ${this.failure.message}`)
        const given = await commit(this.connection)
        this.state = 'kept'
        return given
      })
    } catch (thrown) {
      await this.rollback()
      throw this.owner.report(thrown, 'commit')
    }
    await this.end()
    return answer
  }

  /** Never fails. A connection that can't roll back is thrown away, which also undoes the transaction. */
  async rollback(): Promise<void> {
    if (!this.isOpen) return
    this.state = 'undone'
    try {
      await this.turns.run(() => this.connection.rollback())
    } catch (thrown) {
      this.owner.report(thrown, 'rollback')
    }
    await this.end()
  }

  private async end(): Promise<void> {
    this.connection.release()
    this.owner.ended()
    await this.tellEnd()
    if (this.isKept) await this.owner.stored(this)
  }
}
