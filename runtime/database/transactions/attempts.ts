// Work that keeps records from others before its hooks ask for locks. Whoever has such a lock may be waiting for one of the
// records. So the work waits for no lock then: it is undone, and begins anew with the lock. After a deadlock it begins anew, too.

import type { Session } from '../../session/session'
import { StatementError } from '../statementError'
import { runLateWork } from './afterCommit'
import type { LateWork } from './afterCommit'
import type { Transactions } from './transactions'

/** So often work is done that waits for others which wait for it. */
const MOST_TRIES = 5
/** Milliseconds that it waits at most before its second try, and twice as long before each further one. */
const PAUSE = 500

export class Attempts {
  /** The names of those that it takes first in each database, in the order in which its hooks ask for them. */
  private readonly locks = new Map<Transactions, Set<string>>()
  /** What the present attempt has asked for. */
  private asked: [Transactions, string][] = []
  /** What is in the way of the present attempt. */
  private obstacles = new Set<'lock' | 'deadlock'>()
  /** Left by transactions that are stored. It may want databases in which others are still open. */
  private readonly lateWork: LateWork[] = []

  async run<T>(session: Session, work: () => Promise<T>): Promise<T> {
    for (let tries = 1; ;) {
      const obstacles = (this.obstacles = new Set())
      this.asked = []
      try {
        return await work()
      } catch (error) {
        if (obstacles.has('lock')) continue
        // The transaction notes what it meets while it gives way, but not while it waits for its first locks.
        const isDeadlock = obstacles.has('deadlock') || (error instanceof StatementError && error.isDeadlock)
        if (!isDeadlock || tries === MOST_TRIES) throw error
        // Whoever begins again at once meets the same ones again.
        await session.sleep(Math.random() * PAUSE * 2 ** (tries++ - 1))
      } finally {
        await runLateWork(this.lateWork.splice(0), session)
      }
    }
  }

  /** Makes the routine a transaction of the work, or a part of the one that the work has in this database. */
  async transaction<T>(database: Transactions, routine: () => Promise<T>): Promise<T> {
    if (database.isInTransaction()) return routine()
    return database.transaction(async () => {
      const locks = this.locksIn(database)
      // Hooks of several records may take them in different orders. So only one such work at a time waits for them.
      if (locks.size > 1) await database.lock('several locks')
      for (const name of locks) await this.takeFirst(database, name)
      database.giveWay(this)
      const result = await routine()
      // A hook may have gone on without it.
      if (this.obstacles.has('lock')) throw new Error('Others have a lock that is needed')
      return result
    })
  }

  /** Whoever has the lock may be waiting for one that is taken already. So the next attempt begins with it. */
  private async takeFirst(database: Transactions, name: string): Promise<void> {
    try {
      await database.lock(name)
    } catch (error) {
      this.locks.set(database, new Set([name, ...this.locksIn(database)]))
      throw error
    }
  }

  /** The transaction asks for a lock. */
  asks(database: Transactions, name: string): void {
    this.asked.push([database, name])
  }

  /** Others are in the way of the transaction. */
  meets(obstacle: 'lock' | 'deadlock'): void {
    this.obstacles.add(obstacle)
    if (obstacle === 'lock') for (const [database, name] of this.asked) this.locksIn(database).add(name)
  }

  /** A transaction is stored, and has left this for afterwards. */
  leaves(works: Iterable<LateWork>): void {
    this.lateWork.push(...works)
  }

  private locksIn(database: Transactions): Set<string> {
    const locks = this.locks.get(database) ?? new Set()
    this.locks.set(database, locks)
    return locks
  }
}
