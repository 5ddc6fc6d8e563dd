// Brings the tables of the app's databases to their definition: on the phone before the app starts, on the cloud when
// the hosting process installs the app.

import { within } from '../../common/within'
import type { Application } from './application'
import { inOwnSession } from './serverSessions'
import { toError } from '../errors/exceptions'
import type { SessionDatabase } from '../session/neighbours'
import type { Session } from '../session/session'

/** A database as the preparation sees it. */
export interface PreparedDatabase extends SessionDatabase {
  /** Somebody else prepares the tables. */
  readOnlySchema?: boolean
  /** Name of the cloud connector through which the database is reached. */
  remoteConnector?: string
  /** "None" when the phone has no database. */
  driver?: string
  /** Creates the database where it is missing, then its tables. */
  updateSchema(): Promise<unknown>
  /** `needed`: what the app can't begin without, and another version that still runs couldn't live with. */
  waitingChanges?(): Promise<{ readonly needed: readonly string[] } | undefined>
}

/** Milliseconds that phones wait until they are let in. */
const PATIENCE = 30_000

type DatabaseClass = new (session?: Session) => PreparedDatabase

const SENDER = 'App.updateDbSchema'

export class SchemaPreparation {
  /** For each database that was prepared, by its registered name: whether that went well. */
  readonly updated = new Map<string, boolean>()
  private last: Promise<unknown> = Promise.resolve()
  private patience: Promise<unknown> | undefined

  constructor(private readonly application: Application) {}

  /** While an update runs: settles when it has ended, or when nobody should wait for it any longer. */
  get running(): Promise<unknown> | undefined {
    return this.patience
  }

  /** Resolves with one line for each database that failed, or with nothing. Only one update runs at a time. */
  update(session?: Session): Promise<string | undefined> {
    const run = this.last.then(() => this.updateAll(session))
    this.last = run
    const patience = within(PATIENCE, run).finally(() => {
      if (this.patience === patience) this.patience = undefined
    })
    this.patience = patience
    return run
  }

  private async updateAll(session: Session | undefined): Promise<string | undefined> {
    const { databaseList } = this.application
    if (databaseList.length === 0) return undefined
    const results = await Promise.all(databaseList.map((name) => this.updateOne(name, session)))
    if (this.updated.size > 0) this.logOnCloud('INFO', 'All database created/updated')
    return results.filter((line) => line !== undefined).join('\n') || undefined
  }

  private async updateOne(name: string, session: Session | undefined): Promise<string | undefined> {
    try {
      if (this.isSkipped(this.open(name, session))) return undefined
      if (this.application.isOffline()) console.log(`${name}.updateSchema`)
      const update = async (owner: Session | undefined): Promise<void> => {
        const database = this.open(name, owner)
        try {
          await database.updateSchema()
          if (database.waitingChanges) this.tellOfOthers(name, await database.waitingChanges())
        } finally {
          await database.closeConnection()
        }
      }
      // On the cloud a session tells where the database is.
      await (session ? update(session) : inOwnSession(this.application, update))
      this.updated.set(name, true)
      this.logOnCloud('DEBUG', 'Database created/updated', name)
      return undefined
    } catch (error) {
      const { message } = toError(error)
      this.updated.set(name, false)
      this.application.log('WARN', `Database create/update failed: ${message}`, SENDER, { dbname: name })
      return `Can't create/update db ${name}: ${message}`
    }
  }

  private tellOfOthers(dbname: string, waiting: { readonly needed: readonly string[] } | undefined): void {
    const { needed = [] } = waiting ?? {}
    if (needed.length === 0) return
    const text = `Another version still uses the tables. Start this one again when that has ended: ${needed.join(', ')}`
    this.application.log('WARN', text, SENDER, { dbname })
  }

  private open(name: string, session: Session | undefined): PreparedDatabase {
    const Database = this.application.classes.get(name) as DatabaseClass | undefined
    if (!Database) throw new Error('no such class')
    return new Database(session)
  }

  private isSkipped({ readOnlySchema, remoteConnector, driver }: PreparedDatabase): boolean {
    return this.application.isOffline() ? driver === 'None' : Boolean(readOnlySchema || remoteConnector)
  }

  private logOnCloud(level: 'DEBUG' | 'INFO', message: string, dbname?: string): void {
    if (this.application.isOffline()) return
    this.application.log(level, message, SENDER, dbname === undefined ? {} : { dbname })
  }
}
