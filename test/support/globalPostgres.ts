// Starts one PostgreSQL server for the whole test run. Each test file makes its own database on it.

import type { TestProject } from 'vitest/node'
import { startTemporaryPostgres } from '../../tools/database/embeddedPostgres'

export default async function setup(project: TestProject): Promise<() => Promise<void>> {
  const server = await startTemporaryPostgres()
  project.provide('postgresUrl', server.url)
  return () => server.stop()
}

declare module 'vitest' {
  export interface ProvidedContext {
    postgresUrl: string
  }
}
