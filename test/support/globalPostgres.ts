// Starts one PostgreSQL server for the whole test run. Each test file makes its own database on it.

import { chmod, mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { TestProject } from 'vitest/node'
import { startPostgres } from '../../tools/embeddedPostgres'

export default async function setup(project: TestProject): Promise<() => Promise<void>> {
  const folder = await mkdtemp(join(tmpdir(), 'postgres-'))
  // The server may run as a user of its own.
  await chmod(folder, 0o755)
  const server = await startPostgres({ folder: join(folder, 'data'), keep: false, password: 'test' })
  project.provide('postgresUrl', server.url)
  return async () => {
    await server.stop()
    await rm(folder, { recursive: true, force: true })
  }
}

declare module 'vitest' {
  export interface ProvidedContext {
    postgresUrl: string
  }
}
