// Locks for work that lasts longer than a transaction may, such as a payment with its calls to the outside. They count
// for all processes and hosts on one database, and end when their process dies. All locks of a process use one
// connection of their own, so that waiting for a lock takes no connection from transactions. We ask again and again
// instead of letting the server wait: a waiting connection couldn't give back other locks.

import { setTimeout as delay } from 'node:timers/promises'
import { ConnectionShare } from './connectionShare'
import type { DriverConnection } from './driver'

const PAUSE = 50
const PATIENCE = 60_000

/**
 * The statements that take a lock, if nobody has it, and give it back. The name is their parameter. These locks have names
 * or numbers of their own, so that a transaction inside may ask for a lock with the same name.
 */
export interface LockStatements {
  /** Waits for a lock that a transaction holds to its end. */
  readonly takeInside: string
  /** The same without waiting. */
  readonly tryInside: string
  readonly take: string
  readonly free: string
  /** Only a connection with an open transaction can hold locks. */
  readonly needTransaction?: boolean
}

export class NamedLocks {
  /** The names that this process has locked. The server would let the same connection lock a name again. */
  private readonly taken = new Set<string>()
  private readonly connection: ConnectionShare

  constructor(
    connect: () => Promise<DriverConnection>,
    private readonly statements: LockStatements,
  ) {
    this.connection = new ConnectionShare(async () => {
      const connection = await connect()
      try {
        if (statements.needTransaction) await connection.begin()
        return connection
      } catch (error) {
        connection.release()
        throw error
      }
    })
  }

  /** `isHeld` becomes false when the connection breaks, because others may take the lock then. */
  run<T>(name: string, routine: (isHeld: () => boolean) => Promise<T>): Promise<T> {
    return this.connection.use(async (connection) => {
      await this.take(name, connection)
      try {
        return await routine(() => connection.usable)
      } finally {
        // When this fails the connection is thrown away, and its locks end with it.
        await connection.query(this.statements.free, [name], true).catch(() => undefined)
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
    let isTaken = false
    try {
      const { rows } = await connection.query(this.statements.take, [name], true)
      isTaken = Boolean(rows[0]?.taken)
    } finally {
      if (!isTaken) this.taken.delete(name)
    }
    return isTaken
  }
}
