// Databases that an application uses besides its own. Only the cloud reaches them.

import type { Application } from '../application/application'
import type { Session } from '../session/session'
import type { Database } from './database'
import type { DataModelSchema } from './schema/definition'
import type { ServerDatabase } from './server'

/**
 * Under these names the cloud's entry registers the classes that speak to each kind of server. `connector/databases.ts` lists
 * them for cloud connectors.
 */
export type DatabaseKind = 'Postgres' | 'MySQL' | 'SQLServer' | 'Oracle'

/**
 * Documents and queries of the definition then find their database. `connect`: says where it is, with
 * `setOptions('mysql://user:password@host/name')` or `setRemoteConnector`, and with `compiler.timeZone = 'Europe/Rome'` that
 * its times without a zone aren't in UTC. Nobody here changes its tables. Without `connect` the database is the application's
 * own: the cloud creates it beside the first one, as "postgres-Notebook", and keeps its tables up to date.
 */
export function registerDatabase(
  application: Application,
  kind: DatabaseKind,
  definition: DataModelSchema,
  connect?: (database: ServerDatabase<object>) => void,
): void {
  const { classes } = application
  const Kind = classes.get(kind) as (new (app?: Session) => ServerDatabase<object>) | undefined
  if (!Kind) throw new Error(`Only the cloud has databases of the kind ${kind}`)
  abstract class OtherDatabase extends (Kind as abstract new (app?: Session) => ServerDatabase<object>) {
    readonly readOnlySchema = connect !== undefined
    override readonly isForeign = connect !== undefined

    constructor(app?: Session) {
      super(app)
      this.schema = definition
      connect?.(this)
    }
  }
  classes.register(definition.name, OtherDatabase)
  if (!connect) application.databaseList = [...application.databaseList, definition.name]
}

/**
 * Where the runtime notes what it has done with a database: in the same one, unless that is somebody else's. Then it is the
 * application's first, or else the one that the host has.
 */
export function databaseForNotes(session: Session, database: Database): Database {
  const { databaseList, mainDatabase } = session.application
  const [first = mainDatabase] = databaseList
  return database.isForeign && first !== undefined
    ? (session.getDefaultInstance(first) as Database)
    : database
}
