// All instances that work with one SQLite database share its connections and take turns to write.

import type { SqliteConnection, SqliteEngine } from './engine'

const IDLE_TIME = 30_000
const WAIT_LIMIT = 30_000

interface IdleConnection {
  readonly connection: SqliteConnection
  readonly closing: ReturnType<typeof setTimeout>
}

export class SqlitePool {
  private readonly idle: IdleConnection[] = []
  private readonly waiting = new Set<() => void>()
  private taken = false

  constructor(
    private readonly name: string,
    private readonly engine: SqliteEngine,
  ) {}

  async connect(): Promise<SqliteConnection> {
    const known = this.idle.shift()
    if (!known) return this.engine.open(this.name)
    clearTimeout(known.closing)
    return known.connection
  }

  /** The connection is there for the next taker, and closes when none comes. */
  release(connection: SqliteConnection, onCloseError: (error: unknown) => void): void {
    const closing = setTimeout(() => {
      this.idle.splice(this.idle.indexOf(entry), 1)
      connection.close().catch(onCloseError)
    }, IDLE_TIME)
    const entry = { connection, closing }
    this.idle.push(entry)
  }

  /**
   * Waits until nobody else writes, first come first served. The caller ends its turn with the function that it gets.
   * Reading needs no turn.
   */
  async takeTurn(): Promise<() => void> {
    if (this.taken) await this.wait()
    this.taken = true
    return () => this.endTurn()
  }

  private wait(): Promise<void> {
    return new Promise((resolve, reject) => {
      const proceed = (): void => {
        clearTimeout(limit)
        resolve()
      }
      const limit = setTimeout(() => {
        this.waiting.delete(proceed)
        reject(new Error('Deadlock timeout'))
      }, WAIT_LIMIT)
      this.waiting.add(proceed)
    })
  }

  private endTurn(): void {
    const [next] = this.waiting
    // The turn passes on without a gap, in which a newcomer could take it.
    if (!next) this.taken = false
    else {
      this.waiting.delete(next)
      next()
    }
  }
}
