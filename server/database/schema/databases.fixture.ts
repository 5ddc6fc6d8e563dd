// The cloud's and the phone's kind of database, each empty, for tests of what must hold on both.

import initSqlJs from 'sql.js'
import { createTestDatabase } from '../../../test/support/postgres'
import { openSession } from '../../../test/support/session'
import type { TestSession } from '../../../test/support/session'
import type { Database } from '../database'
import { PostgresPools } from '../postgres/pools'
import { postgresClass } from '../postgres/postgres'
import type { DataModelSchema } from './definition'
import { SqlitePools } from '../sqlite/pools'
import { SqlJsEngine } from '../sqlite/sqlJsEngine'
import { sqliteClass } from '../sqlite/sqlite'

export interface TestStore {
  /** A new instance with the definition that it shall have. */
  open(schema: DataModelSchema): Database
  close(): Promise<void>
}

export const stores = { PostgreSQL: openPostgres, SQLite: openSqlite }

async function openPostgres(): Promise<TestStore> {
  const server = await createTestDatabase()
  const pools = new PostgresPools()
  const Postgres = postgresClass(pools)
  return {
    open(schema) {
      const { session, application } = quietSession(false)
      // The database is there: nobody has to be asked for it.
      application.host = null
      const database = new Postgres(session)
      database.setOptions(server.url)
      database.schema = schema
      return database
    },
    async close() {
      await pools.end()
      await server.drop()
    },
  }
}

async function openSqlite(): Promise<TestStore> {
  const SQLite = sqliteClass(new SqlitePools(new SqlJsEngine(initSqlJs)))
  return {
    open(schema) {
      const database = new SQLite(quietSession(true).session)
      database.schema = schema
      return database
    },
    async close() {},
  }
}

/** Failures that a test asks for belong in no log. */
function quietSession(offline: boolean): TestSession {
  const opened = openSession({ offline })
  opened.application.logWriter = () => undefined
  return opened
}
