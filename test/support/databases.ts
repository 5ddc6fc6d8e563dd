// An empty database of each kind, the cloud's and the phone's. For tests of what must work on both.

import initSqlJs from 'sql.js'
import { CONNECTOR_NAME, openConnector } from './connectors'
import { createMariadbDatabase } from './otherDatabases/mariadb'
import { createOracleDatabase } from './otherDatabases/oracle'
import { createTestDatabase } from './postgres'
import type { TestDatabase } from './postgres'
import { createSqlServerDatabase } from './otherDatabases/sqlServer'
import { openSession } from './session'
import type { TestSession } from './session'
import type { Database } from '../../runtime/database/database'
import { MysqlPools } from '../../runtime/database/mysql/connection'
import { mysqlClass } from '../../runtime/database/mysql/mysql'
import { OraclePools } from '../../runtime/database/oracle/connection'
import { oracleClass } from '../../runtime/database/oracle/oracle'
import { PostgresPools } from '../../runtime/database/postgres/pools'
import { postgresClass } from '../../runtime/database/postgres/postgres'
import type { DataModelSchema } from '../../runtime/database/schema/definition'
import type { ServerDatabase } from '../../runtime/database/server'
import { SqlServerPools } from '../../runtime/database/sqlserver/connection'
import { sqlServerClass } from '../../runtime/database/sqlserver/sqlServer'
import { SqlitePools } from '../../runtime/database/sqlite/pools'
import { SqlJsEngine } from '../../common/sqlite/sqlJsEngine'
import { sqliteClass } from '../../runtime/database/sqlite/sqlite'
import type { Session } from '../../runtime/session/session'

/**
 * Lets one test run against several kinds of database through the same two steps, `open` and
 * `close`. The entries of `stores` are functions, so a server is asked for a database only when
 * its entry is called. Server databases share `onServer`, while SQLite runs inside the process and
 * the remote one is reached through a connector. Everything opened from one store uses that
 * store's database, and `close` comes after the last use.
 */
export interface TestStore {
  /** Opens the database with this definition. */
  open(schema: DataModelSchema): Database
  close(): Promise<void>
}

export const stores = {
  PostgreSQL: async () => onServer(await createTestDatabase(), new PostgresPools(), postgresClass),
  SQLite: openSqlite,
  // MariaDB stands behind the MySQL classes here, so what passes is shown for MariaDB.
  MySQL: async () => onServer(await createMariadbDatabase(), new MysqlPools(), mysqlClass),
  'SQL Server': async () => onServer(await createSqlServerDatabase(), new SqlServerPools(), sqlServerClass),
  // Written out because the pools need the client library, which comes with the server object and
  // so must wait for it.
  async Oracle() {
    const server = await createOracleDatabase()
    return onServer(server, new OraclePools(async () => server.library), oracleClass)
  },
  'PostgreSQL behind a cloud connector': openRemote,
}

/** `makeClass`: binds the class of such databases to the pools, which end before the database goes. */
function onServer<Pools extends { end(): Promise<void> }>(
  server: TestDatabase,
  pools: Pools,
  makeClass: (pools: Pools) => new (app?: Session) => ServerDatabase<object>,
): TestStore {
  const ServerClass = makeClass(pools)
  return {
    // Each call makes a new session and database object on the same pools. Two of them reach the
    // same data, as two users would.
    open(schema) {
      const database = new ServerClass(quietSession(false).session)
      database.setOptions(server.url)
      database.schema = schema
      return database
    },
    async close() {
      // Pools first: servers such as PostgreSQL refuse to drop a database while others are
      // connected to it.
      await pools.end()
      await server.drop()
    },
  }
}

/**
 * The test database is offered by a connector under the name `here`, and queries travel over that
 * line instead of a direct connection.
 */
async function openRemote(): Promise<TestStore> {
  const server = await createTestDatabase()
  const connector = await openConnector({
    databases: { here: { kind: 'postgres', address: server.url } },
  })
  const Postgres = postgresClass(new PostgresPools())
  return {
    open(schema) {
      const { session, application } = quietSession(false)
      // Gives the application its link to the host and the connector's key. Without it the
      // database object below would have no way to the connector.
      connector.serve(application)
      const database = new Postgres(session)
      // The connector's name and the database's name in its configuration, here `store/here`. No
      // server address is set on this side.
      database.setRemoteConnector(`${CONNECTOR_NAME}/here`)
      database.schema = schema
      return database
    },
    async close() {
      // The connector goes before the database that it serves, for the same reason as the pools
      // above.
      await connector.stop()
      await server.drop()
    },
  }
}

async function openSqlite(): Promise<TestStore> {
  // sql.js is SQLite compiled to WebAssembly, so this store needs no server. The engine receives
  // the initializer itself, not a loaded library.
  const SQLite = sqliteClass(new SqlitePools(new SqlJsEngine(initSqlJs)))
  return {
    open(schema) {
      // The session is an offline one, as on a phone, while the server databases get sessions of
      // the cloud.
      const database = new SQLite(quietSession(true).session)
      database.schema = schema
      return database
    },
    async close() {},
  }
}

/** Tests cause failures on purpose. They aren't logged. */
function quietSession(offline: boolean): TestSession {
  // The writer is replaced after the session has been opened, so it silences only what is logged
  // from then on. Failures still reach the test as errors or results.
  const opened = openSession({ offline })
  opened.application.logWriter = () => undefined
  return opened
}
