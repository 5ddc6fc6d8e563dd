// Databases that an application uses besides its own. Only the cloud reaches them.

import type { Application } from '../application/application'
import type { Session } from '../session/session'
import type { Database } from './database'
import type { DataModelSchema } from './schema/definition'

/**
 * Under these names the cloud's entry registers the classes that speak to each kind of server. `connector/databases.ts` lists
 * them for cloud connectors.
 */
export type DatabaseKind = 'Postgres' | 'MySQL' | 'SQLServer' | 'Oracle'

/**
 * Documents and queries of the definition then find their database. `connect`: says where it is, for example with
 * `setRemoteConnector`, and with `compiler.timeZone = 'Europe/Rome'` that its times without a zone aren't in UTC. Nobody
 * here changes its tables. Without `connect` the database is the application's own: the cloud creates it beside the first
 * one, and keeps its tables up to date.
 */
export function registerDatabase(
  application: Application,
  kind: DatabaseKind,
  definition: DataModelSchema,
  connect?: (database: Database) => void,
): void {
  const { classes } = application
  const Kind = classes.get(kind) as (new (app?: Session) => Database) | undefined
  if (!Kind) throw new Error(`Only the cloud has databases of the kind ${kind}`)
  abstract class OtherDatabase extends (Kind as abstract new (app?: Session) => Database) {
    readonly readOnlySchema = connect !== undefined

    constructor(app?: Session) {
      super(app)
      this.schema = definition
      connect?.(this)
    }
  }
  classes.register(definition.name, OtherDatabase)
  if (!connect) application.databaseList = [...application.databaseList, definition.name]
}
