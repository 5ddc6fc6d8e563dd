// Tables that only the channel uses. They stand beside those of the data model, and are made when they are first
// needed.

import type { Application } from '../../application/application'
import type { Database } from '../../database/database'
import type { Session } from '../../session/session'

export interface OwnTable {
  readonly name: string
  /** The statements that create the table. All of them run, or none. */
  readonly creation: readonly string[]
}

/** Tables that are known to exist, by database and name. After a failed check the next use checks again. */
const checkedTables = new WeakMap<Application, Map<string, Promise<void>>>()

export function ensureTable({ application }: Session, database: Database, table: OwnTable): Promise<void> {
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

export async function createIfMissing(database: Database, table: OwnTable): Promise<void> {
  if (await exists(database, table)) return
  try {
    await database.transaction(async () => {
      for (const statement of table.creation) await database.executeSQL(statement, false)
    })
  } catch (error) {
    // Another process may have created the table meanwhile.
    if (!(await exists(database, table))) throw error
  }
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
    const DatabaseClass = database.constructor as new (app: Session) => Database
    await createIfMissing(new DatabaseClass(app), table)
  }
}

async function exists(database: Database, { name }: OwnTable): Promise<boolean> {
  return (await database.listTables({ filter: name })).length > 0
}
