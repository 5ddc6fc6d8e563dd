// Transactions. Each belongs to the call chain that opened it: only statements of that chain are part of it. The next
// transaction of the same instance waits until it has ended.

import { throwUncaught } from '../../../common/turns'
import { runLateWork } from './afterCommit'
import type { LateWork } from './afterCommit'
import { STANDARD_SAVEPOINTS } from '../sql/dialect'
import type { DriverConnection, Row } from '../driver'
import { Execution } from '../execution'
import type { QueryObject } from '../query'
import { StatementError } from '../statementError'
import type { Attempts } from './attempts'
import type { UnitScope } from './scope'
import { Transaction } from './transaction'
import { TurnQueue } from './turnQueue'
import type { EndListener, Unit } from './unit'

export interface LockedStatement {
  /** The name of a lock that the statement needs. */
  readonly lock: string
  readonly statement: QueryObject
  /**
   * Gets what the statement returns. It isn't called by a database that can't tell, nor when the transaction was stored and
   * the answer got lost.
   */
  readonly onRows?: (rows: readonly Row[]) => void
}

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
   * Runs the routine as a transaction. It is committed at the end, and rolled back when the routine fails. Inside
   * another transaction the routine becomes part of that one.
   *
   * `last`: what comes at the end, under a lock for which many may be waiting. PostgreSQL gets it together with the commit, so
   * that nobody waits for this process when it is busy, or frozen.
   */
  async transaction<T>(routine: () => Promise<T>, last?: LockedStatement): Promise<T> {
    const unit = this.currentUnit()
    if (unit) {
      unit.mustBeOpen()
      return this.runBefore(last, routine)
    }
    const transaction = await this.beginTransaction()
    let result: T
    let text: string | undefined
    try {
      if (last && transaction.canCommitUnderLock) text = this.withoutBoundValues(last.statement)
      result = await transaction.run(() => this.runBefore(text ? undefined : last, routine))
    } catch (error) {
      await transaction.rollback()
      throw error
    }
    const rows =
      last && text ? await transaction.commitUnderLock(last.lock, text) : await transaction.commit()
    if (rows) last?.onRows?.(rows)
    return result
  }

  /** Like `transaction`. Inside another one, a failure undoes only what this routine has written. */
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
      connection = await this.keepingPlaces(() => this.openForUse())
      await connection.begin()
    } catch (thrown) {
      connection?.release()
      endTurn()
      throw this.failure(thrown, 'begin')
    }
    const { dttobj } = this.app ?? {}
    dttobj?.addStatement(this.schema.name, 'begin')
    this.open = new Transaction(connection, {
      scope: this.scope,
      savepoints: this.compiler.dialect.savepoints ?? STANDARD_SAVEPOINTS,
      report: (thrown, step) => this.failure(thrown, step),
      ended: () => {
        dttobj?.addStatement(this.schema.name, this.open?.isKept ? 'commit' : 'rollback')
        this.open = undefined
        endTurn()
      },
      stored: async (transaction) => {
        const works = this.lateWork.get(transaction) ?? []
        if (transaction.attempts) transaction.attempts.leaves(works)
        else await runLateWork(works, this.app)
      },
    })
    return this.open
  }

  /**
   * Waits for the lock with this name, and holds it to the end of the caller's transaction. The lock counts for all
   * processes and hosts. `exclusively` is for work that has transactions inside.
   */
  async lock(name: string): Promise<void> {
    if (!this.isInTransaction()) throw new Error(`The lock "${name}" is for a transaction to hold`)
    const { attempts } = this.open!
    attempts?.asks(this, name)
    if (await this.takeLock(name, !attempts)) return
    attempts?.meets('lock')
    throw new Error(
      `The lock "${name}" ${attempts ? 'is taken: the save begins anew with it' : 'has been held for too long'}`,
    )
  }

  /** From now on the caller's transaction keeps rows that others may want. So it waits for no lock, but is to be done again. */
  giveWay(attempts: Attempts): void {
    this.open!.attempts = attempts
  }

  /** Calls the listener when the caller's transaction has ended, or when the caller's part of it was undone. */
  onTransactionEnd(listener: EndListener): void {
    const unit = this.currentUnit()
    if (!unit?.isOpen) throw new Error('There is no transaction whose end could be awaited')
    unit.onEnd(listener)
  }

  /**
   * Runs the work when the caller's transaction is stored, or now when there is none. When the transaction is undone
   * the work is dropped. Whoever ends the transaction waits a while for the work; its failure only goes to the log.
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

  protected abstract takeLock(name: string, mayWait: boolean): Promise<boolean>

  /** The text of a statement that can leave together with the commit. Undefined for one with bound values. */
  private withoutBoundValues(statement: QueryObject): string | undefined {
    const bound: unknown[] = []
    const text = this.createSqlStatement(statement, bound)
    return bound.length > 0 ? undefined : text
  }

  private async runBefore<T>(last: LockedStatement | undefined, routine: () => Promise<T>): Promise<T> {
    const result = await routine()
    if (!last) return result
    await this.lock(last.lock)
    const parameters: unknown[] = []
    const { returning, ...statement } = last.statement
    const tells = returning && !this.compiler.dialect.updatesSilently
    const text = this.createSqlStatement(tells ? last.statement : statement, parameters)
    const { rows } = await this.executeSQL(text, false, parameters)
    if (tells) last.onRows?.(rows)
    return result
  }

  protected override failure(thrown: unknown, sql: string, parameters?: readonly unknown[]): Error {
    const error = super.failure(thrown, sql, parameters)
    if (error instanceof StatementError && error.isDeadlock) this.open?.attempts?.meets('deadlock')
    return error
  }

  protected override useConnection<T>(
    readOnly: boolean,
    use: (connection: DriverConnection) => Promise<T>,
  ): Promise<T> {
    const unit = this.currentUnit()
    // Work that outlives its transaction may still read. If it wrote, a part of what was undone would be stored.
    return unit && (unit.isOpen || !readOnly) ? unit.use(use) : super.useConnection(readOnly, use)
  }

  /**
   * The transaction that the caller belongs to. After a commit its callers are free again; after a rollback they
   * aren't.
   */
  private currentUnit(): Unit | undefined {
    let unit = this.scope.current()
    while (unit?.isKept) unit = unit.outer
    return unit
  }
}
