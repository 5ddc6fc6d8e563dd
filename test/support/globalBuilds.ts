// The folder in which all tests of a run find the built apps.

import { mkdtemp, rm, symlink } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import type { TestProject } from 'vitest/node'

export default async function setup(project: TestProject): Promise<() => Promise<void>> {
  const folder = await mkdtemp(join(tmpdir(), 'builds-'))
  // The apps' processes look for packages beside their own files.
  await symlink(resolve('node_modules'), join(folder, 'node_modules'))
  project.provide('builds', folder)
  return () => rm(folder, { recursive: true })
}

declare module 'vitest' {
  export interface ProvidedContext {
    builds: string
  }
}
