// Makes the record by which people recognise a build later: in traces, in analytics and in the users' feedback.

import { createHash } from 'node:crypto'
import { readdirSync, readFileSync, statSync } from 'node:fs'
import { join } from 'node:path'
import type { BuildRecord } from '../../runtime/application/application'

const EDITION = 'vyk'
const EDITION_NAME = 'Consegne in città'

/** All that decides how the built scripts behave. */
const SOURCES = [
  'client',
  'common',
  'host',
  'resources',
  'app',
  'runtime',
  'shell',
  'tools',
  'package-lock.json',
]

/**
 * `BUILD_NUMBER` distinguishes the builds of a release. Unchanged sources give the same record, and so scripts with the
 * same names: people who were here before a restart needn't load them again.
 */
export function createBuildRecord(): BuildRecord {
  const { version } = JSON.parse(readFileSync('package.json', 'utf8')) as { version: string }
  const { id, changed } = readSources()
  return {
    buildVersion: `${id}@${EDITION}-${process.env.BUILD_NUMBER ?? 0}`,
    buildName: `${EDITION_NAME} ${version}`,
    date: changed.toISOString(),
    id: 'q2VtwUH7TJqYvF0sK1u3bQ==',
    name: 'VYK',
    forkID: '5c1f8a52-7d0e-4b9a-9f63-2e8b1c4d7a90',
    forkChainID: '0b7e3d16-94c2-4f58-a1de-6f2a9c5b8e37',
    projectID: 'e48d2b71-3a6f-4c05-8b92-d17c5f0a6e24',
    branch: 'master',
  }
}

function readSources(): { id: string; changed: Date } {
  const hash = createHash('sha256')
  let changed = 0
  for (const source of SOURCES) {
    const names = statSync(source).isDirectory()
      ? readdirSync(source, { recursive: true, encoding: 'utf8' })
      : ['']
    for (const name of names.toSorted()) {
      const path = join(source, name)
      const found = statSync(path)
      if (!found.isFile()) continue
      changed = Math.max(changed, found.mtimeMs)
      hash.update(`${path}\0`).update(readFileSync(path))
    }
  }
  const id = hash.digest('hex').replace(/^(.{8})(.{4})(.{4})(.{4})(.{12}).*/, '$1-$2-$3-$4-$5')
  return { id, changed: new Date(changed) }
}
