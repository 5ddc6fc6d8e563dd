// The app's database: PostgreSQL on the cloud, SQLite on the phone.

import { Database } from '../../runtime'
import type { DataModelSchema, Session } from '../../runtime'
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

/** The session's own connection to the database, shared by all its queries and documents. */
export function dbVyk(session: Session): Database {
  const database = session.getDefaultInstance(definition.name)
  if (!(database instanceof Database)) throw new Error(`The app has no database ${definition.name}`)
  return database
}
