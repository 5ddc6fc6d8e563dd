// Creates and checks the app's tables in a PostgreSQL database.

import { setTimeout as delay } from 'node:timers/promises'
import { mustOpen } from '../../host/databases'
import { PostgresPools } from '../../runtime/database/postgres/pools'
import { postgresClass } from '../../runtime/database/postgres/postgres'
import type { Postgres } from '../../runtime/database/postgres/postgres'
import { REQUEST_TABLE } from '../../runtime/channel/cloud/answerOnce'
import { LIMIT_TABLE } from '../../runtime/channel/cloud/limits'
import { createIfMissing } from '../../runtime/database/ownTable'
import type { DataModelSchema } from '../../runtime/database/schema/definition'
import { COPY_TABLE } from '../../runtime/database/schema/schemaUpdate'
import { TICKET_TABLES } from '../../runtime/feedback/tables'

const SECOND = 1000
const MINUTE = 60 * SECOND
const HOUR = 60 * MINUTE

export interface Installation {
  readonly hasChanged: boolean
  /** Changes that another version, which still runs, couldn't live with. `finishInstallation` makes them. */
  readonly waiting: readonly string[]
  /** Nobody worked with the tables, so nothing was kept for an earlier version. */
  readonly keptNothing: boolean
}

/** Creates the tables or brings them to the current definition. */
export function installDatabase(url: string, tables: DataModelSchema): Promise<Installation> {
  return inDatabase(url, tables, async (database) => {
    const isRenewal = (await database.listTables({ filter: COPY_TABLE })).length > 0
    const isInUse = await database.isInUse()
    const hasChanged = await database.updateSchema()
    for (const table of [REQUEST_TABLE, LIMIT_TABLE, ...TICKET_TABLES]) await createIfMissing(database, table)
    const { needed = [], later = [] } = (await database.waitingChanges()) ?? {}
    const keptNothing = hasChanged && isRenewal && !isInUse
    return { hasChanged, waiting: [...needed, ...later], keptNothing }
  })
}

/**
 * Makes the changes that have waited for the end of another version. Resolves as soon as the app can begin. What takes
 * long on many rows follows while it runs.
 */
export async function finishInstallation(url: string, tables: DataModelSchema): Promise<void> {
  await inDatabase(url, tables, async (database) => {
    for (let isFirst = true; (await database.waitingChanges())?.needed.length; isFirst = false) {
      if (await database.finishUpdate()) continue
      if (isFirst) console.log('The app starts as soon as the other version has ended on all hosts.')
      await delay(SECOND)
    }
  })
  finishLater(url, tables).catch((error: unknown) => console.warn(reasonOf(error)))
}

async function finishLater(url: string, tables: DataModelSchema): Promise<void> {
  for (;;) {
    let pause = MINUTE
    try {
      const isDone = await inDatabase(url, tables, async (database) => {
        const waits = async (): Promise<boolean> => Boolean((await database.waitingChanges())?.later.length)
        return !(await waits()) || ((await database.finishUpdate()) && !(await waits()))
      })
      if (isDone) return
    } catch (error) {
      console.warn(`The tables aren't complete yet: ${reasonOf(error)}`)
      pause = HOUR
    }
    await delay(pause)
  }
}

/** Fails if the app can't work with the database. Changes nothing, because only `npm run db:install` may do that. */
export async function checkDatabase(url: string, tables: DataModelSchema): Promise<void> {
  switch (await inDatabase(url, tables, (database) => database.compareSchema())) {
    case 'incomplete':
      throw new Error(
        'the database lacks tables or columns of this version. Run "npm run db:install" with the same DATABASE_URL first.',
      )
    case 'other':
      console.warn(
        'The database was prepared for another version of the app, and stays as it is. "npm run db:install" would ' +
          'bring it to this version, and drop the tables and columns that only the other one has.',
      )
  }
}

/** Only the message, because other parts of an error may contain the address with its password. */
export function reasonOf(error: unknown): string {
  return error instanceof Error ? error.message : String(error)
}

async function inDatabase<T>(
  url: string,
  tables: DataModelSchema,
  routine: (database: Postgres) => Promise<T>,
): Promise<T> {
  await mustOpen(url)
  const pools = new PostgresPools()
  const Database = postgresClass(pools)
  const database = new Database()
  database.schema = tables
  database.setOptions(url)
  // A change may have to rewrite a large table.
  database.statementTime = HOUR
  try {
    return await routine(database)
  } finally {
    await pools.end()
  }
}
