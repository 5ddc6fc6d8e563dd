// Tables that only the runtime uses. They stand beside those of the data model, and are made when they are first needed.

import type { Application } from '../application/application'
import { inBackground } from '../errors/inBackground'
import type { Database } from './database'
import { field, op, param } from './query'
import type { Session } from '../session/session'

export interface OwnTable {
  readonly name: string
  /** The statements that create the table. All of them run, or none. The function is for tables of any kind of database. */
  readonly creation: readonly string[] | ((database: Database) => readonly string[])
  /** Rows that nobody needs any more, because this moment was so many days ago. They go now and then. */
  readonly cleaning?: { readonly column: string; readonly days: number }
}

const CLEANING_INTERVAL = 3_600_000
const DAY = 86_400_000

/** Tables that are known to exist, by database and name. After a failed check the next use checks again. */
const checkedTables = new WeakMap<Application, Map<string, Promise<void>>>()

export async function ensureTable(session: Session, database: Database, table: OwnTable): Promise<void> {
  await isThere(session, database, table)
  clean(session, database, table)
}

function isThere({ application }: Session, database: Database, table: OwnTable): Promise<void> {
  const tables = checkedTables.get(application) ?? new Map<string, Promise<void>>()
  checkedTables.set(application, tables)
  const key = `${database.schema.name} ${table.name}`
  const known = tables.get(key)
  if (known) return known
  const forget = (): void => void tables.delete(key)
  const check = createOutside(database, table, forget)
  tables.set(key, check)
  check.catch(forget)
  return check
}

/** After the database was emptied. */
export function forgetOwnTables(application: Application): void {
  checkedTables.delete(application)
}

const cleaned = new WeakMap<Application, Map<string, number>>()

function clean(session: Session, database: Database, { name, cleaning }: OwnTable): void {
  if (!cleaning) return
  const times = cleaned.get(session.application) ?? new Map<string, number>()
  cleaned.set(session.application, times)
  const now = performance.now()
  if (now - (times.get(name) ?? -Infinity) < CLEANING_INTERVAL) return
  times.set(name, now)
  const oldest = new Date(Date.now() - cleaning.days * DAY)
  const where = [op('<', field(cleaning.column), param(oldest, 'dt'))]
  inBackground(session, () => database.write({ type: 'd', table: name, where }))
}

export async function createIfMissing(database: Database, table: OwnTable): Promise<void> {
  const { creation, name } = table
  const statements = typeof creation === 'function' ? creation(database) : creation
  const run = async (): Promise<void> => {
    for (const statement of [...statements, ...database.givingAway(name)])
      await database.executeSQL(statement, false)
  }
  // Where each statement is stored at once, others could find the table while it isn't complete.
  if (database.compiler.dialect.failures?.wasMade) {
    await database.exclusively(`create ${name}`, async () => {
      if (!(await exists(database, table))) await run()
    })
    return
  }
  if (await exists(database, table)) return
  await database.transaction(async () => {
    // After a start, several processes may need the table at once.
    await database.lock(`create ${name}`)
    if (!(await exists(database, table))) await run()
  })
}

/** Creates the table outside the caller's transaction, so that it stays if that is undone. */
async function createOutside(database: Database, table: OwnTable, forget: () => void): Promise<void> {
  const { app } = database
  if (!app || !database.isInTransaction()) {
    await createIfMissing(database, table)
  } else if (app.application.isOffline()) {
    // Only one transaction at a time can write to the phone's database, so the table becomes part of the open one.
    database.onTransactionEnd((committed) => {
      if (!committed) forget()
    })
    await createIfMissing(database, table)
  } else {
    await createIfMissing(database.apart(), table)
  }
}

async function exists(database: Database, { name }: OwnTable): Promise<boolean> {
  return (await database.listTables({ filter: name })).length > 0
}
