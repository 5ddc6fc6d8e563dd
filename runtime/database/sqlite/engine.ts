// What runs the statements of the phone's databases: the engine in the page itself, or the native shell's.

import type { DriverConnection } from '../driver'

export interface SqliteEngine {
  open(name: string): Promise<SqliteConnection>
}

/**
 * The one connection that all code in the page shares. Only one transaction writes at a time; the pool takes care of
 * that.
 */
export interface SqliteConnection extends Pick<DriverConnection, 'query' | 'begin' | 'commit' | 'rollback'> {
  close(): Promise<void>
}
