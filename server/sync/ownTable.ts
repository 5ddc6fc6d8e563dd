// Tables of the channel's own. They stand beside those of the data model, which doesn't know them, and are made when they
// are first needed.

import type { Application } from '../application'
import type { Database } from '../database/database'
import type { Session } from '../session/session'

export interface OwnTable {
  readonly name: string
  /** Statements that make it, all or none. */
  readonly creation: readonly string[]
}

/** Those that are known to be there, by database and name. A failed check is forgotten, so the next one tries again. */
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
    // Another process may have been faster.
    if (!(await exists(database, table))) throw error
  }
}

/** The table stays when the transaction that asks for it is undone. */
async function createOutside(database: Database, table: OwnTable, forget: () => void): Promise<void> {
  const { app } = database
  if (!app || !database.isInTransaction()) {
    await createIfMissing(database, table)
  } else if (app.application.isOffline()) {
    // The phone's store has one writer, so the table becomes part of what is open.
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
