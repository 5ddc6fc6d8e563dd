// The phone's databases. All code in the page shares one connection to each, and takes turns to write.

import { throwUncaught } from '../../../common/turns'
import type { DriverConnection, StatementResult } from '../driver'
import { TurnQueue } from '../transactions/turnQueue'
import type { SqliteConnection, SqliteEngine } from './engine'

const IDLE_TIME = 30_000

export class SqlitePools {
  private readonly databases = new Map<string, SharedDatabase>()

  constructor(private readonly pageEngine: SqliteEngine) {}

  /** A connection to the database with this name. The first caller chooses the engine. */
  connect(name: string, engine = this.pageEngine): Promise<DriverConnection> {
    let database = this.databases.get(name)
    if (!database) this.databases.set(name, (database = new SharedDatabase(name, engine)))
    return database.connect()
  }
}

class SharedDatabase {
  readonly turns = new TurnQueue()
  private opening: Promise<SqliteConnection> | undefined
  private closing: ReturnType<typeof setTimeout> | undefined
  private users = 0

  constructor(
    private readonly name: string,
    private readonly engine: SqliteEngine,
  ) {}

  async connect(): Promise<DriverConnection> {
    clearTimeout(this.closing)
    this.users++
    try {
      this.opening ??= this.engine.open(this.name)
      return new SharedConnection(this, await this.opening)
    } catch (error) {
      // The next statement tries again.
      this.opening = undefined
      this.release()
      throw error
    }
  }

  /** The database is closed some time after its last user has gone. */
  release(): void {
    if (--this.users > 0) return
    this.closing = setTimeout(() => {
      this.opening?.then((connection) => connection.close()).catch(throwUncaught)
      this.opening = undefined
    }, IDLE_TIME)
  }
}

class SharedConnection implements DriverConnection {
  readonly usable = true
  /** Set while a transaction is open. */
  private endTurn: (() => void) | undefined

  constructor(
    private readonly database: SharedDatabase,
    private readonly connection: SqliteConnection,
  ) {}

  query(sql: string, parameters: readonly unknown[], readOnly: boolean): Promise<StatementResult> {
    const run = (): Promise<StatementResult> => this.connection.query(sql, parameters, readOnly)
    // Reading doesn't wait, not even for an open transaction.
    return readOnly || this.endTurn ? run() : this.database.turns.run(run)
  }

  async begin(): Promise<void> {
    const endTurn = await this.database.turns.take()
    try {
      await this.connection.begin()
      this.endTurn = endTurn
    } catch (error) {
      endTurn()
      throw error
    }
  }

  /** After a failure the transaction still has to be rolled back. */
  async commit(): Promise<void> {
    await this.connection.commit()
    this.finish()
  }

  async rollback(): Promise<void> {
    try {
      await this.connection.rollback()
    } finally {
      this.finish()
    }
  }

  release(): void {
    this.database.release()
  }

  private finish(): void {
    this.endTurn?.()
    this.endTurn = undefined
  }
}
