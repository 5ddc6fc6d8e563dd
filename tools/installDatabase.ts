// Creates the app's tables in a PostgreSQL database, or brings them to the current definition.

import { defineDBVyk } from '../server/classes/DBVyk/dbVyk'
import { PostgresPools } from '../server/database/postgres/pools'
import { postgresClass } from '../server/database/postgres/postgres'

const HOUR = 3_600_000

/** True when something had to change. */
export async function installDatabase(url: string): Promise<boolean> {
  const pools = new PostgresPools()
  const DBVyk = defineDBVyk(postgresClass(pools))
  const database = new DBVyk()
  database.setOptions(url)
  // A change may have to rewrite a large table.
  database.statementTime = HOUR
  try {
    return await database.updateSchema()
  } finally {
    await pools.end()
  }
}
