// A PostgreSQL server for one benchmark.

import { startTemporaryPostgres } from '../tools/database/embeddedPostgres'

/**
 * Starts a temporary server, lends its address to `measure` and stops it even when measuring
 * fails.
 */
export async function withPostgres<T>(measure: (url: string) => Promise<T>): Promise<T> {
  const server = await startTemporaryPostgres()
  try {
    return await measure(server.url)
  } finally {
    await server.stop()
  }
}
