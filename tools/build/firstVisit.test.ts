// The first visit pays for nothing that only others use.

import { build } from 'esbuild'
import type { Metafile, Plugin } from 'esbuild'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeAll, expect, test } from 'vitest'
import { bundles } from './build'

/** So many bytes may stay of a module that nobody uses. */
const LEFTOVER = 30

const without = (file: RegExp, name: string): Plugin => ({
  name: `without ${name}`,
  setup(bundle) {
    bundle.onLoad({ filter: file }, () => ({ contents: `export const ${name} = 0` }))
  },
})

let page: Metafile
beforeAll(async () => {
  page = await bundled()
})

test('the first page starts with the same files as without the sets of widgets that no screen of the app uses', async () => {
  const withSets = filesAtStart(page)
  const files = filesAtStart(await bundled(without(/client\/widgets\/others\.ts$/, 'setOf')))
  expect(withSets.map(modulesOf)).toEqual(files.map(modulesOf))
  // A module that they need, too, must not grow for them. What only they need has a file of its own.
  const sizes = new Map(files.flatMap((file) => [...file]))
  const grown = withSets
    .flatMap((file) => [...file])
    .filter(([name, size]) => size > (sizes.get(name) ?? 0) + LEFTOVER)
  expect(grown).toEqual([])
})

// If this fails, the runtime's door exports something that only later screens need. Let them import it through a door of its
// own, as sets of widgets have.
test('it starts with no module of the runtime that only screens need which are loaded later', async () => {
  const withScreens = filesAtStart(page)
  const files = filesAtStart(await bundled(without(/screens\/laterScreens\.ts$/, 'laterScreens')))
  // One that starts, one with all the rest, and one with the few helpers that the bundler gives to packages, too. On a slow
  // network each further one takes a turn of its own.
  expect(withScreens).toHaveLength(3)
  const modules = (listed: Sizes[]): string[] =>
    listed
      .map(modulesOf)
      .join('\n')
      .match(/^runtime\/.*/gm)!
      .toSorted()
  expect(modules(withScreens)).toEqual(modules(files))
})

test('packages find the default exports of their parts that are loaded later', () => {
  const look = Object.values(page.outputs).find(({ entryPoint }) => entryPoint?.endsWith('/specs/dark.js'))
  expect(look?.exports).toEqual(['default'])
})

/** The modules of a file, with their bytes in it. */
type Sizes = ReadonlyMap<string, number>

const modulesOf = (file: Sizes): string => [...file.keys()].toSorted().join('\n')

async function bundled(...more: Plugin[]): Promise<Metafile> {
  const folder = await mkdtemp(join(tmpdir(), 'visit-'))
  const { whole } = await bundles({ folder })
  try {
    return (await build({ ...whole, plugins: [...more, ...whole.plugins!], metafile: true })).metafile
  } finally {
    await rm(folder, { recursive: true })
  }
}

/** The files that the page needs at its start. */
function filesAtStart({ outputs }: Metafile): Sizes[] {
  const found = new Set(Object.keys(outputs).filter((path) => outputs[path]!.entryPoint?.startsWith('whole')))
  for (const path of found)
    for (const { path: next, kind } of outputs[path]!.imports)
      if (kind === 'import-statement') found.add(next)
  const sizes = (path: string): Sizes =>
    new Map(
      Object.entries(outputs[path]!.inputs)
        .map(([name, { bytesInOutput }]) => [name, bytesInOutput] as const)
        .filter(([, size]) => size > LEFTOVER),
    )
  return [...found].map(sizes).toSorted((a, b) => (modulesOf(a) < modulesOf(b) ? -1 : 1))
}
