import type { Application } from '../application/application'
import type { Database } from '../database/database'
import type { Session } from '../session/session'

/** Tells a new application on the cloud what it is. `OwnDatabase`: the kind of database that this place has. */
export type Description = (application: Application, OwnDatabase: new (app?: Session) => Database) => void
