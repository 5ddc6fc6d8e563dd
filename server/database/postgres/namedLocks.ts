// Locks for work that is longer than a transaction may be, such as a payment with its calls to the outside. They count
// for all processes and hosts on one database, and go when the process dies.
//
// The locks of a process lie on one connection of their own, so nobody who waits keeps a transaction from its
// connection. The server isn't asked to wait: that would also keep the other locks from being given back.

import { setTimeout as delay } from 'node:timers/promises'
import { ConnectionShare } from '../connectionShare'
import type { DriverConnection } from '../driver'

const PAUSE = 50
const PATIENCE = 60_000

// A key space of their own, so that a transaction inside may ask for a lock of the same name.
const KEY = 'hashtextextended($1, 1)'

export class NamedLocks {
  /** The server would give its own connection a lock again. */
  private readonly taken = new Set<string>()
  private readonly connection: ConnectionShare

  constructor(connect: () => Promise<DriverConnection>) {
    this.connection = new ConnectionShare(connect)
  }

  /** `isHeld` turns false when the connection breaks, and others may take the lock. */
  run<T>(name: string, routine: (isHeld: () => boolean) => Promise<T>): Promise<T> {
    return this.connection.use(async (connection) => {
      await this.take(name, connection)
      try {
        return await routine(() => connection.usable)
      } finally {
        // A connection that fails here is thrown away, and its locks with it.
        await connection.query(`select pg_advisory_unlock(${KEY})`, [name], true).catch(() => undefined)
        this.taken.delete(name)
      }
    })
  }

  private async take(name: string, connection: DriverConnection): Promise<void> {
    const latest = performance.now() + PATIENCE
    while (!(await this.tryToTake(name, connection))) {
      if (performance.now() > latest) throw new Error(`The lock "${name}" has been held for too long`)
      await delay(PAUSE)
    }
  }

  private async tryToTake(name: string, connection: DriverConnection): Promise<boolean> {
    if (this.taken.has(name)) return false
    this.taken.add(name)
    let isTaken: unknown
    try {
      const { rows } = await connection.query(`select pg_try_advisory_lock(${KEY}) as taken`, [name], true)
      isTaken = rows[0]?.taken
    } finally {
      if (isTaken !== true) this.taken.delete(name)
    }
    return isTaken === true
  }
}
