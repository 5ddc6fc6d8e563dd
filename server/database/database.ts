// A database of the application: everything that doesn't depend on its kind, put together.

import { SchemaUpdate } from './schema/schemaUpdate'

export abstract class Database extends SchemaUpdate {}
