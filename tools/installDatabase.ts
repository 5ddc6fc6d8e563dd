// Creates and checks the app's tables in a PostgreSQL database.

import { defineDBVyk } from '../app/tables/dbVyk'
import { PostgresPools } from '../runtime/database/postgres/pools'
import { postgresClass } from '../runtime/database/postgres/postgres'
import type { Postgres } from '../runtime/database/postgres/postgres'
import { REQUEST_TABLE } from '../runtime/channel/cloud/answerOnce'
import { LIMIT_TABLE } from '../runtime/channel/cloud/limits'
import { createIfMissing } from '../runtime/channel/messages/ownTable'

const HOUR = 3_600_000

/** Creates the tables or brings them to the current definition. True when something had to change. */
export function installDatabase(url: string): Promise<boolean> {
  return inDatabase(url, async (database) => {
    const hasChanged = await database.updateSchema()
    for (const table of [REQUEST_TABLE, LIMIT_TABLE]) await createIfMissing(database, table)
    return hasChanged
  })
}

/** Fails if the app can't work with the database. Changes nothing, because only `npm run db:install` may do that. */
export async function checkDatabase(url: string): Promise<void> {
  switch (await inDatabase(url, (database) => database.compareSchema())) {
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

async function inDatabase<T>(url: string, routine: (database: Postgres) => Promise<T>): Promise<T> {
  const pools = new PostgresPools()
  const DBVyk = defineDBVyk(postgresClass(pools))
  const database = new DBVyk()
  database.setOptions(url)
  // A change may have to rewrite a large table.
  database.statementTime = HOUR
  try {
    return await routine(database)
  } finally {
    await pools.end()
  }
}
