// Transactions. One belongs to the call chain that opened it: what this chain runs is part of it, other statements
// aren't, and the next transaction of the same instance waits for its turn.

import { throwUncaught } from '../../common/turns'
import { runLateWork } from './afterCommit'
import type { LateWork } from './afterCommit'
import type { DriverConnection } from './driver'
import { Execution } from './execution'
import type { UnitScope } from './scope'
import { Transaction } from './transaction'
import { TurnQueue } from './turnQueue'
import type { EndListener, Unit } from './unit'

export abstract class Transactions extends Execution {
  protected abstract readonly scope: UnitScope

  private readonly transactionTurns = new TurnQueue()
  private open: Transaction | undefined
  private readonly lateWork = new WeakMap<Transaction, Set<LateWork>>()

  /** Whether the caller is part of an open transaction. */
  isInTransaction(): boolean {
    return this.currentUnit()?.isOpen === true
  }

  /**
   * Runs the routine as a transaction: commits at its end, rolls back when it fails. Inside a transaction the routine
   * joins, and the outer one decides.
   */
  async transaction<T>(routine: () => Promise<T>): Promise<T> {
    const unit = this.currentUnit()
    if (unit) {
      unit.mustBeOpen()
      return routine()
    }
    const transaction = await this.beginTransaction()
    let result: T
    try {
      result = await transaction.run(routine)
    } catch (error) {
      await transaction.rollback()
      throw error
    }
    await transaction.commit()
    return result
  }

  /** Like `transaction`, but inside one a failure undoes only what the routine wrote. */
  savepoint<T>(routine: () => Promise<T>): Promise<T> {
    const unit = this.currentUnit()
    return unit ? unit.runPart((part) => this.scope.run(part, routine)) : this.transaction(routine)
  }

  /** For a transaction that doesn't fit into one routine. Whoever begins it must end it. */
  async beginTransaction(): Promise<Transaction> {
    if (this.isInTransaction()) throw new Error('begin called in transaction')
    const endTurn = await this.transactionTurns.take()
    let connection: DriverConnection | undefined
    try {
      connection = await this.connect()
      await connection.begin()
    } catch (thrown) {
      connection?.release()
      endTurn()
      throw this.failure(thrown, 'begin')
    }
    this.open = new Transaction(connection, {
      scope: this.scope,
      report: (thrown, step) => this.failure(thrown, step),
      ended: () => {
        this.open = undefined
        endTurn()
      },
      stored: (transaction) => runLateWork(this.lateWork.get(transaction) ?? [], this.app),
    })
    return this.open
  }

  /**
   * Waits for the lock of that name and holds it to the end of the caller's transaction. It counts for all processes
   * and hosts. For work around transactions there is `exclusively`.
   */
  async lock(name: string): Promise<void> {
    if (!this.isInTransaction()) throw new Error(`The lock "${name}" is for a transaction to hold`)
    await this.takeLock(name)
  }

  /** Has the listener called when the caller's transaction has ended, or when the caller's part of it was undone. */
  onTransactionEnd(listener: EndListener): void {
    const unit = this.currentUnit()
    if (!unit?.isOpen) throw new Error('There is no transaction whose end could be awaited')
    unit.onEnd(listener)
  }

  /**
   * Runs the work once the caller's transaction is stored, or now where there is none. What is undone drops it. Whoever
   * ends the transaction waits for the work for a while; its failure is not his, and goes to the log.
   */
  afterCommit(work: LateWork): void {
    const unit = this.currentUnit()
    if (!unit) {
      runLateWork([work], this.app).catch(throwUncaught)
      return
    }
    unit.mustBeOpen()
    const works = this.lateWork.get(this.open!) ?? new Set()
    this.lateWork.set(this.open!, works.add(work))
    unit.onEnd((isStored) => {
      if (!isStored) works.delete(work)
    })
  }

  /** An open transaction is rolled back, and its later statements fail. */
  override async closeConnection(): Promise<void> {
    await this.open?.rollback()
    await super.closeConnection()
  }

  protected abstract takeLock(name: string): Promise<void>

  protected override useConnection<T>(
    readOnly: boolean,
    use: (connection: DriverConnection) => Promise<T>,
  ): Promise<T> {
    const unit = this.currentUnit()
    // Work that outlives its transaction may still read. Writing on alone would store half of what was undone.
    return unit && (unit.isOpen || !readOnly) ? unit.use(use) : super.useConnection(readOnly, use)
  }

  /** The unit that the caller is part of. One that was stored has let go of its callers; one that was undone hasn't. */
  private currentUnit(): Unit | undefined {
    let unit = this.scope.current()
    while (unit?.isKept) unit = unit.outer
    return unit
  }
}
