// The sets of widgets that no screen of the app uses cost its first visit nothing.

import { build } from 'esbuild'
import type { Metafile, Plugin } from 'esbuild'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { bundles } from './build'

const withoutSets: Plugin = {
  name: 'without other sets',
  setup(bundle) {
    bundle.onLoad({ filter: /client\/widgets\/others\.ts$/ }, () => ({ contents: 'export const setOf = 0' }))
  },
}

test('the first page starts with the same files as without them', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'visit-'))
  onTestFinished(() => rm(folder, { recursive: true }))
  const [, whole] = bundles({ folder })
  const start = async (...more: Plugin[]): Promise<string[]> => {
    const plugins = [...more, ...whole.plugins!]
    const { metafile } = await build({ ...whole, plugins, metafile: true })
    return startFiles(metafile)
  }
  const withSets = await start()
  expect(withSets).toEqual(await start(withoutSets))
})

/** The modules in each file that the page needs at its start. */
function startFiles({ outputs }: Metafile): string[] {
  const found = new Set(Object.keys(outputs).filter((path) => outputs[path]!.entryPoint?.startsWith('whole')))
  for (const path of found)
    for (const { path: next, kind } of outputs[path]!.imports)
      if (kind === 'import-statement') found.add(next)
  return [...found].map((path) => Object.keys(outputs[path]!.inputs).toSorted().join('\n')).toSorted()
}
