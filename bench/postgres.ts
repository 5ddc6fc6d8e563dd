// A PostgreSQL server for one benchmark.

import { chmod, mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { startPostgres } from '../tools/embeddedPostgres'

export async function withPostgres<T>(measure: (url: string) => Promise<T>): Promise<T> {
  const folder = await mkdtemp(join(tmpdir(), 'bench-'))
  // The server may run as a user of its own.
  await chmod(folder, 0o755)
  const server = await startPostgres({ folder: join(folder, 'data'), keep: false, password: 'bench' })
  try {
    return await measure(server.url)
  } finally {
    await server.stop()
    await rm(folder, { recursive: true, force: true })
  }
}
