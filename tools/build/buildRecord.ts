// Makes the record by which people recognise a build later: in traces, in analytics and in the users' feedback.

import { createHash } from 'node:crypto'
import { readdirSync, readFileSync, statSync } from 'node:fs'
import { join } from 'node:path'
import type { BuildRecord } from '../../runtime/application/application'
import type { ServedApp } from '../servedApp'

/** All that decides how the built scripts behave, beside the app's own folder. */
const SOURCES = ['client', 'common', 'host', 'runtime', 'shell', 'tools', 'package-lock.json']

/**
 * `BUILD_NUMBER` distinguishes the builds of a release. Unchanged sources give the same record, and so scripts with the
 * same names: people who were here before a restart needn't load them again.
 */
export function createBuildRecord(app: string, { name, ids }: ServedApp): BuildRecord {
  const { version } = JSON.parse(readFileSync('package.json', 'utf8')) as { version: string }
  const { edition, ...others } = ids
  const { id, changed } = readSources(new Set([...SOURCES, app]))
  return {
    buildVersion: `${id}@${edition}-${process.env.BUILD_NUMBER ?? 0}`,
    buildName: `${name} ${version}`,
    date: changed.toISOString(),
    ...others,
  }
}

function readSources(sources: ReadonlySet<string>): { id: string; changed: Date } {
  const hash = createHash('sha256')
  let changed = 0
  for (const source of sources) {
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
