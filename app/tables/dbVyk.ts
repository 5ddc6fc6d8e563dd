// The app's database: PostgreSQL on the cloud, and SQLite on phones that keep rows. This app's phones keep none.

import type { Application, Database, DataModelSchema, Session } from '../../runtime'
import * as valueLists from '../valueLists/app'
import { definition } from './definition'

type DatabaseClass<T extends Database> = new (app?: Session) => T

export interface AppDatabase {
  /** The app uses the cloud's tables but never changes their definition. Only an installation does. */
  readonly readOnlySchema: true
}

export function defineDBVyk<Driver extends Database>(
  driver: DatabaseClass<Driver>,
): DatabaseClass<Driver & AppDatabase> {
  // The driver has everything that `Database` leaves abstract.
  abstract class DBVyk extends (driver as abstract new () => Database) implements AppDatabase {
    override schema: DataModelSchema = definition
    readonly readOnlySchema = true
  }
  // Queries of screens can name their values: "App.DBVyk.vlStatoOrdine.Nuovo".
  Object.assign(DBVyk, valueLists)
  return DBVyk as unknown as DatabaseClass<Driver & AppDatabase>
}

/** `OwnDatabase`: the kind of database that this place has. That of the cloud is PostgreSQL. */
export function registerDBVyk(
  application: Application,
  OwnDatabase = application.classes.get('Postgres') as DatabaseClass<Database>,
): void {
  application.classes.register(definition.name, defineDBVyk(OwnDatabase))
  application.databaseList = [definition.name]
  application.mainDatabase = definition.name
}

/** The session's own connection to the database, shared by all its queries and documents. */
export function dbVyk(session: Session): Database {
  const database = session.getDefaultInstance(definition.name) as Database | undefined
  if (!database) throw new Error(`The app has no database ${definition.name}`)
  return database
}
