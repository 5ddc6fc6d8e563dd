// What runs the statements of the phone's databases: the engine in the page itself, or the native shell's.

import type { DriverConnection } from '../driver'

export interface SqliteEngine {
  open(name: string): Promise<SqliteConnection>
}

/** The one connection that everybody in the page shares. Only one writes at a time; the pool sees to that. */
export interface SqliteConnection extends Pick<DriverConnection, 'query' | 'begin' | 'commit' | 'rollback'> {
  close(): Promise<void>
}
