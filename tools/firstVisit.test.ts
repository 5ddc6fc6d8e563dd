// The first visit pays for nothing that only others use.

import { build } from 'esbuild'
import type { Metafile, Plugin } from 'esbuild'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { bundles } from './build'

/** So many bytes may stay of a module that nobody uses. */
const LEFTOVER = 30

const without = (file: RegExp, name: string): Plugin => ({
  name: `without ${name}`,
  setup(bundle) {
    bundle.onLoad({ filter: file }, () => ({ contents: `export const ${name} = 0` }))
  },
})

test('the first page starts with the same files as without the sets of widgets that no screen of the app uses', async () => {
  const withSets = await startFiles()
  expect(withSets).toEqual(await startFiles(without(/client\/widgets\/others\.ts$/, 'setOf')))
})

// If this fails, the runtime's door exports something that only later screens need. Let them import it through a door of its
// own, as sets of widgets have.
test('it starts with no module of the runtime that only screens need which are loaded later', async () => {
  const withScreens = await startFiles()
  const files = await startFiles(without(/screens\/laterScreens\.ts$/, 'laterScreens'))
  const modules = (listed: string[]): string[] =>
    listed
      .join('\n')
      .match(/^runtime\/.*/gm)!
      .toSorted()
  expect(modules(withScreens)).toEqual(modules(files))
})

/** The modules in each file that the page needs at its start. */
async function startFiles(...more: Plugin[]): Promise<string[]> {
  const folder = await mkdtemp(join(tmpdir(), 'visit-'))
  onTestFinished(() => rm(folder, { recursive: true }))
  const { whole } = bundles({ folder })
  const plugins = [...more, ...whole.plugins!]
  const { metafile } = await build({ ...whole, plugins, metafile: true })
  return modulesAtStart(metafile)
}

function modulesAtStart({ outputs }: Metafile): string[] {
  const found = new Set(Object.keys(outputs).filter((path) => outputs[path]!.entryPoint?.startsWith('whole')))
  for (const path of found)
    for (const { path: next, kind } of outputs[path]!.imports)
      if (kind === 'import-statement') found.add(next)
  const modules = (path: string): string =>
    Object.entries(outputs[path]!.inputs)
      .filter(([, { bytesInOutput }]) => bytesInOutput > LEFTOVER)
      .map(([name]) => name)
      .toSorted()
      .join('\n')
  return [...found].map(modules).toSorted()
}
